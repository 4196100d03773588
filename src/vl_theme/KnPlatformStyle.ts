/**
 * Which of the two looks all widgets have: the one of Android, or of the iPhone. Nearly everything is said in style sheets,
 * by `data-look` on the document. This is for the few elements that only one of them has.
 */
export const KnPlatformStyle = {
  get isMaterial(): boolean {
    return document.documentElement.dataset.look !== 'ios';
  },
};
