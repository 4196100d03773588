import { redrawPicture } from './reducePicture.ts';

/** Large enough for any screen, small enough for a slow network. */
const SHORTER_SIDE = 1024;

/** Returns a photo as others get it: smaller, and without what the camera has noted. */
export async function newAvatar(photo: Blob): Promise<File> {
  const avatar = await redrawPicture(await createImageBitmap(photo), SHORTER_SIDE);
  const ending = avatar.type.split('/')[1];
  return new File([avatar], `avatar_${Date.now()}.${ending}`, { type: avatar.type });
}
