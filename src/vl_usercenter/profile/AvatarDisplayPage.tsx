import { useEffect, useEffectEvent, useRef } from 'react';
import { KnButton } from '../../vl_common/component/button/KnButton.tsx';
import { KnPicker, type KnPickerItem } from '../../vl_common/component/overlay/KnPicker.tsx';
import { VLLoading } from '../../vl_common/component/overlay/VLLoading.ts';
import { KnAppBar } from '../../vl_common/component/page/KnAppBar.tsx';
import { KnScaffold } from '../../vl_common/component/page/KnScaffold.tsx';
import { newAvatar } from '../../vl_common/files/newAvatar.ts';
import { ImagePickerUtils } from '../../vl_common/media/ImagePickerUtils.ts';
import { useStatusBarColor } from '../../vl_common/navigator/useStatusBarColor.ts';
import { CommonImageGallery } from '../../vl_common/page/CommonImageGallery.tsx';
import { useOneAtATime } from '../../vl_common/page/useOneAtATime.ts';
import { useNotifier } from '../../vl_common/utils/useNotifier.ts';
import { useText } from '../../vl_common/utils/useText.ts';
import { useApp, useCore } from '../../vl_common/VLApp.ts';
import { usePicture } from '../../vl_common/widgets/usePicture.ts';
import { VLUserAvatar } from '../../vl_common/widgets/VLUserAvatar.tsx';
import styles from './AvatarDisplayPage.module.css';
import { useSaveProfile } from './useSaveProfile.ts';

type AvatarAction = 'gallery' | 'camera' | 'remove';

interface AvatarDisplayPageProps {
  /** Whether people have come to change the photo, and not to look at it. */
  isForEditing?: boolean;
}

/** Shows the user's own photo large, and lets them choose another one. */
export function AvatarDisplayPage({ isForEditing }: AvatarDisplayPageProps) {
  const text = useText();
  const app = useApp();
  const { client, overlays } = app;
  const core = useCore();
  const me = useNotifier(core.account.getUserNotifier(core.account.currentPubKey));
  const { address, onError } = usePicture({ url: me.picture });
  const photo = useRef<HTMLImageElement>(null);
  const save = useSaveProfile();
  const [, during] = useOneAtATime();
  useStatusBarColor('#000');

  function enlarge() {
    return CommonImageGallery.show(app, {
      image: { id: '', url: me.picture },
      thumbnailOf: () => photo.current,
    });
  }

  async function edit() {
    const removal: KnPickerItem<AvatarAction> = {
      label: text('vl_usercenter.removePhoto'),
      value: 'remove',
      isDestructive: true,
    };
    const action = await KnPicker.show<AvatarAction>(
      overlays,
      [
        { label: text('vl_common.str_album'), value: 'gallery' },
        { label: text('vl_usercenter.camera'), value: 'camera' },
        ...(me.picture ? [removal] : []),
      ],
      text('vl_common.edit_photo'),
    );
    if (action === 'remove') await save({ picture: '' });
    if (action === 'gallery') await publishPhoto(await ImagePickerUtils.pickImage());
    if (action === 'camera') await publishPhoto(await ImagePickerUtils.openCamera());
  }

  async function publishPhoto(photo: File | undefined) {
    if (!photo) return;
    const picture = await VLLoading.during(overlays, async () =>
      client.filesOf(core).uploadPicture(await newAvatar(photo)),
    );
    await save({ picture });
  }

  const begin = useEffectEvent(() => {
    if (isForEditing) void during(edit);
  });
  useEffect(() => begin(), []);

  return (
    <div className={styles.dark} data-dark>
      <KnScaffold
        backgroundColor="#000"
        appBar={
          <KnAppBar
            backgroundColor="#000"
            actions={
              <KnButton.text onTap={() => during(edit)}>
                {text('vl_common.edit_photo')}
              </KnButton.text>
            }
          />
        }
      >
        <div className={styles.place}>
          {address ? (
            <button type="button" className={styles.photo} onClick={() => during(enlarge)}>
              <img
                ref={photo}
                src={address}
                alt={text('vl_common.message_type_image')}
                draggable={false}
                onError={onError}
              />
            </button>
          ) : (
            <VLUserAvatar user={me} size="60vw" />
          )}
        </div>
      </KnScaffold>
    </div>
  );
}
