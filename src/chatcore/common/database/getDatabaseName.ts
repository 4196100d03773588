/** Returns the name of the database with a circle's records. Anybody who holds the device can read the name. */
export function getDatabaseName(publicKey: string, circleId: string): string {
  return `${publicKey}-${circleId}`;
}

/** The public key of the user whose circle it is. */
export function ownerOf(databaseName: string): string {
  return databaseName.slice(0, databaseName.indexOf('-'));
}
