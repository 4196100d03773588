import { KnAlertAction } from '../../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import type { SharedContent } from '../../vl_common/FeatureModules.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import styles from './askBeforeSharing.module.css';

/** Shows what would go into the chat with this name, and asks: any web page can hand something over, too. */
export async function askBeforeSharing(
  { client, localized, overlays }: VLApp,
  { photos, text }: SharedContent,
  name: string,
): Promise<boolean> {
  const addresses = await Promise.all(photos.map((photo) => client.host.openPicture(photo)));
  const content = (
    <>
      {addresses.length > 0 && (
        <div className={styles.photos}>
          {addresses.map((address) => (
            <img key={address} src={address} alt={localized.text('vl_common.message_type_image')} />
          ))}
        </div>
      )}
      {text && (
        <div dir="auto" className={styles.text}>
          {text}
        </div>
      )}
    </>
  );
  const send = { label: localized.text('vl_common.str_share'), value: true };
  const title = localized.text('vl_chat.str_share_msg_confirm_content', { name });
  const actions = [KnAlertAction.cancel, send];
  const isMeant = await KnAlertDialog.showWithWidget(overlays, content, actions, { title });
  for (const address of addresses) URL.revokeObjectURL(address);
  return isMeant === true;
}
