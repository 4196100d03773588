/** How many messages of which group the relays of the measurements hold. */
export const STORED = { month: 5000, week: 2000 };
