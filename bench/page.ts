/*
 * Builds one host and one client for the page and publishes the measurements as functions on the
 * global object. Loading the page runs none of them. Whoever drives the page picks one by name and
 * passes the relays, and the functions here hand on the host, the client or the relays as each
 * measurement needs them. Since host and client are shared, what one measurement leaves in them is
 * there for the next.
 */
import { browserHost } from '../src/app/browserHost.ts';
import { Client } from '../src/app/Client.ts';
import { catchUp } from './catchUp.ts';
import { channels } from './channels.ts';
import { chatInGroups } from './chatInGroups.ts';
import { comeBack } from './comeBack.ts';
import { openGiftWraps, readEvents } from './events.ts';
import { groups } from './groups.ts';
import { hub } from './hub.ts';
import { lockFile } from './lockFile.ts';
import { minuteOfVoice } from './minuteOfVoice.ts';
import { moveMessages } from './moveMessages.ts';
import { nearby } from './nearby.ts';
import { notifyOthers } from './notifyOthers.ts';
import { openDatabase } from './openDatabase.ts';
import { readChats } from './readChats.ts';
import { readMessages } from './readMessages.ts';
import { readUsers } from './readUsers.ts';
import { receiveGiftWraps } from './receiveGiftWraps.ts';
import { saveMessages } from './saveMessages.ts';
import { switchCircle } from './switchCircle.ts';

const host = browserHost();
/**
 * The operator's settings are JSON text from the build's environment. Text that does not parse
 * stops the page here, before any measurement is published.
 */
const client = new Client(host, JSON.parse(import.meta.env.VITE_OPERATOR));

/** The measurements by name, so that one can be run alone. Each returns its lines, "name: value unit". */
const measurements = {
  openDatabase: () => openDatabase(host),
  readEvents: () => readEvents(host),
  openGiftWraps: () => openGiftWraps(host),
  receiveGiftWraps: (relays: string[]) => receiveGiftWraps(client, relays),
  readChats: () => readChats(client),
  readMessages,
  saveMessages,
  moveMessages: () => moveMessages(host),
  groups: () => groups(host),
  chatInGroups: (relays: string[]) => chatInGroups(client, relays),
  notifyOthers: (relays: string[]) => notifyOthers(client, relays),
  nearby: (relays: string[]) => nearby(client, relays),
  readUsers: () => readUsers(client),
  catchUp: (relays: string[]) => catchUp(client, relays),
  // The far relay is the second argument, so the first one is accepted and ignored.
  channels: (_: string[], farRelay: string) => channels(client, farRelay),
  comeBack: (relays: string[]) => comeBack(client, relays),
  switchCircle: () => switchCircle(client),
  hub: () => hub(client),
  lockFile: () => lockFile(host),
  minuteOfVoice,
};

// Names inside a module are not visible outside it, so a script that is evaluated in the page
// needs this global.
Object.assign(globalThis, { measurements });
