/**
 * Refuses files that are dropped where nothing takes them. Otherwise the browser would open them in the place of the app,
 * in the middle of a call, too.
 */
export function refuseDroppedFiles(): void {
  addEventListener('dragover', (event) => {
    const { dataTransfer, defaultPrevented: isTaken } = event;
    if (isTaken || !dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    dataTransfer.dropEffect = 'none';
  });
}
