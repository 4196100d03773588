import { useEffect, useState } from 'react';
import type { ValueNotifier } from '../platform/ValueNotifier.ts';
import { KnIcon } from '../vl_common/component/KnIcon.tsx';
import { KnPicker } from '../vl_common/component/overlay/KnPicker.tsx';
import { newAvatar } from '../vl_common/files/newAvatar.ts';
import { ImagePickerUtils } from '../vl_common/media/ImagePickerUtils.ts';
import { useOneAtATime } from '../vl_common/page/useOneAtATime.ts';
import { Adapt } from '../vl_common/utils/Adapt.ts';
import { useNotifier } from '../vl_common/utils/useNotifier.ts';
import { useText } from '../vl_common/utils/useText.ts';
import { useApp } from '../vl_common/VLApp.ts';
import { VLUserAvatar } from '../vl_common/widgets/VLUserAvatar.tsx';
import styles from './AvatarPreview.module.css';

/** The photo of somebody who is in no circle yet. A tap chooses one. */
export function AvatarPreview({ avatar$ }: { avatar$: ValueNotifier<File | undefined> }) {
  const text = useText();
  const { overlays } = useApp();
  const [, during] = useOneAtATime();
  const address = useAddress(useNotifier(avatar$));

  async function choose() {
    const choosePhoto = await KnPicker.show(
      overlays,
      [
        { label: text('vl_common.str_album'), value: ImagePickerUtils.pickImage },
        { label: text('vl_login.camera'), value: ImagePickerUtils.openCamera },
      ],
      text('vl_login.select_avatar'),
    );
    const photo = await choosePhoto?.();
    if (photo) avatar$.value = await newAvatar(photo);
  }

  return (
    <button
      type="button"
      className={styles.button}
      aria-label={text('vl_login.select_avatar')}
      onClick={() => during(choose)}
    >
      {address ? (
        <img className={styles.photo} src={address} alt="" />
      ) : (
        <VLUserAvatar size={Adapt.px(80)} />
      )}
      <span className={styles.badge}>
        <KnIcon icon="photo_camera" size={Adapt.px(14)} color="currentColor" />
      </span>
    </button>
  );
}

function useAddress(picture: Blob | undefined): string | undefined {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    if (!picture) return;
    const created = URL.createObjectURL(picture);
    setAddress(created);
    return () => URL.revokeObjectURL(created);
  }, [picture]);
  return address;
}
