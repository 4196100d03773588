import type { DragEvent } from 'react';

/** Returns the props with which an element takes files that people drag onto it. Texts go into the field as ever. */
export function takeDroppedFiles(take: ((files: File[]) => void) | false | undefined) {
  if (!take) return {};
  const hold = (event: DragEvent) => {
    const hasFiles = event.dataTransfer.types.includes('Files');
    if (hasFiles) event.preventDefault();
    return hasFiles;
  };
  return {
    onDragOver: hold,
    onDrop(event: DragEvent) {
      if (hold(event)) take([...event.dataTransfer.files]);
    },
  };
}
