import { CallManager } from '../vl_call/CallManager.ts';
import { CallService } from '../vl_call/CallService.tsx';
import { playTones } from '../vl_call/playTones.ts';
import { tellCalls } from '../vl_call/tellCalls.ts';
import { followChats } from '../vl_chat/followChats.ts';
import { sayNews } from '../vl_chat/sayNews.ts';
import { startNotices } from '../vl_common/push/startNotices.ts';
import type { VLApp } from '../vl_common/VLApp.ts';
import { HomeScaffold } from '../vl_home/HomeScaffold.tsx';
import { keepSessions } from '../vl_home/keepSessions.ts';
import { countLaunch } from '../vl_usercenter/review/askForReview.ts';
import './homeTexts.ts';
import { loadNextPages } from './loadNextPages.ts';
import { registerModules } from './registerModules.tsx';
import { tellNews } from './tellNews.ts';

/**
 * Starts all that follows the user through their circles, and returns the screen that shows them. It runs before
 * anybody is signed in, but after the first screen of somebody new, which doesn't need it.
 */
export async function openHome(app: VLApp): Promise<typeof HomeScaffold> {
  await Promise.all([registerModules(app), app.localized.registerLocale('vl_home')]);
  keepSessions(app);
  followChats(app);
  const calls = new CallManager(app.client, app.client.host.openLine);
  playTones(calls);
  new CallService(app, calls);
  tellNews(app);
  sayNews(app);
  startNotices(app)
    .then((notices) => notices && tellCalls(calls, notices, app))
    .catch(console.error);
  loadNextPages(app);
  countLaunch(app.client);
  return HomeScaffold;
}
