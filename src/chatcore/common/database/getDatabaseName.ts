/** Of the database in which a circle's records are. It can be read by whoever holds the device. */
export function getDatabaseName(publicKey: string, circleId: string): string {
  return `${publicKey}-${circleId}`;
}

/** The public key of the user whose circle it is. */
export function ownerOf(databaseName: string): string {
  return databaseName.slice(0, databaseName.indexOf('-'));
}
