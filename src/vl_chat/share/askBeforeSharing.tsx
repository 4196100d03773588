import { KnIcon } from '../../vl_common/component/KnIcon.tsx';
import { KnAlertDialog } from '../../vl_common/component/overlay/KnAlertDialog.tsx';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import type { SharedContent } from '../../vl_common/FeatureModules.ts';
import { Adapt } from '../../vl_common/utils/Adapt.ts';
import type { VLApp } from '../../vl_common/VLApp.ts';
import styles from './askBeforeSharing.module.css';

/**
 * Shows what would go into the chat with this name, and asks: any web page can hand something over, too. People who have
 * the chat before them need no name.
 */
export async function askBeforeSharing(
  { client, localized, overlays }: VLApp,
  { films, photos, text }: SharedContent,
  name?: string,
): Promise<boolean> {
  const open = (pictures: readonly Blob[]) =>
    Promise.all(pictures.map((picture) => client.host.openPicture(picture)));
  const [addresses, stills] = await VLLoading.during(overlays, () =>
    Promise.all([open(photos), open(films.flatMap(({ still }) => still ?? []))]),
  );
  const unseen = films.filter(({ still }) => !still);
  const content = (
    <>
      {addresses.length + stills.length > 0 && (
        <div className={styles.pictures}>
          {addresses.map((address) => (
            <img key={address} src={address} alt={localized.text('vl_common.message_type_image')} />
          ))}
          {stills.map((address) => (
            <div key={address} className={styles.film}>
              <img src={address} alt={localized.text('vl_common.message_type_video')} />
              <KnIcon icon="play_circle" size={Adapt.px(60)} color="currentColor" />
            </div>
          ))}
        </div>
      )}
      {unseen.map(({ file }, i) => (
        <div key={i} className={styles.name}>
          <KnIcon icon="videocam" color="currentColor" />
          <span dir="auto">{file.name}</span>
        </div>
      ))}
      {text && (
        <div dir="auto" className={styles.text}>
          {text}
        </div>
      )}
    </>
  );
  const confirmText = localized.text('vl_common.str_share');
  const title = name ? localized.text('vl_chat.str_share_msg_confirm_content', { name }) : '';
  const isMeant = await KnAlertDialog.confirm(overlays, { title, content, confirmText });
  for (const address of [...addresses, ...stills]) URL.revokeObjectURL(address);
  return isMeant;
}
