import { Failure } from '../../../platform/Failure.ts';

/** Not implemented, and no space left: a server that says so takes the file neither now nor later. */
const LASTING = [501, 507];

/** Returns the error for an answer with this status. It is a `BusyFileServerError` if the server may take the same later. */
export function asRefusal(status: number, refusal: Error): Error {
  const isBusy = status === 429 || (status >= 500 && !LASTING.includes(status));
  return isBusy ? new Failure('BusyFileServerError', refusal.message, { cause: refusal }) : refusal;
}
