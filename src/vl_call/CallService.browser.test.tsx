import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { showWidget } from '../../tests/support/showWidget.tsx';
import { newUser } from '../chatcore/account/UserDBISAR.ts';
import { Failure } from '../platform/Failure.ts';
import { ValueNotifier } from '../platform/ValueNotifier.ts';
import { KnAlertAction } from '../vl_common/component/overlay/KnAlertAction.tsx';
import { KnAlertDialog } from '../vl_common/component/overlay/KnAlertDialog.tsx';
import { Overlays } from '../vl_common/component/overlay/Overlays.ts';
import { OverlaysView } from '../vl_common/component/overlay/OverlaysView.tsx';
import type { FeatureModules } from '../vl_common/FeatureModules.ts';
import { NavigatorView } from '../vl_common/navigator/NavigatorView.tsx';
import { VLNavigator } from '../vl_common/navigator/VLNavigator.ts';
import { AppContext, type VLApp } from '../vl_common/VLApp.ts';
import { VLModuleService } from '../vl_module_service/VLModuleService.ts';
import { Call, type CallNeeds } from './Call.ts';
import type { CallManager } from './CallManager.ts';
import { CallService } from './CallService.tsx';

const user$ = new ValueNotifier({ ...newUser('b'.repeat(64)), name: 'Ben' });

/** An app whose calls the test makes itself. */
async function showApp(startCall?: CallManager['startCall']) {
  const { localized, draw } = await showWidget(null);
  const overlays = new Overlays();
  const navigator = new VLNavigator(overlays);
  const modules = new VLModuleService<FeatureModules>(localized);
  const core = {
    account: { getUserNotifier: () => user$ },
    groups: { strangers: new ValueNotifier(new Set()) },
  };
  const client = { login: { state: new ValueNotifier({ core }) } };
  const app = { client, modules, navigator, overlays, localized } as unknown as VLApp;
  const current = new ValueNotifier<Call | undefined>(undefined);
  new CallService(app, { current, startCall } as CallManager);
  void navigator.pushPage('The chats', 'noAnimation');
  draw(
    <AppContext value={app}>
      <OverlaysView overlays={overlays}>
        <NavigatorView navigator={navigator} />
      </OverlaysView>
    </AppContext>,
  );
  return { current, modules, navigator, overlays };
}

const button = (name: string | RegExp) => page.getByRole('button', { name });

test('a call rings above a question, which is still there when people have gone back', async () => {
  const { current, navigator, overlays } = await showApp();
  void KnAlertDialog.show(overlays, [KnAlertAction.cancel], { title: 'Delete this chat?' });
  await expect.element(page.getByText('Delete this chat?')).toBeVisible();
  const needs = { media: 'audio', send: async () => ({ status: true }) } as unknown as CallNeeds;
  const call = new Call('1', needs, 'offer');
  current.value = call;
  await expect.element(page.getByText('Incoming voice call')).toBeVisible();
  navigator.goBack();
  await expect.element(page.getByText('Delete this chat?')).toBeVisible();
  await button('Cancel').click();

  await button(/Ben.*Incoming voice call/).click();
  await button('Decline').click();
  expect(call.isOver).toBe(true);
  await expect.element(page.getByText('The chats')).toBeVisible();
  await expect.element(button(/Ben/)).not.toBeInTheDocument();
});

test('whoever cannot call reads why', async () => {
  const { modules } = await showApp(async () => {
    throw new Failure('CallWithTorError', 'A call does not go through Tor');
  });
  void modules.module('vl_call')?.startCall({ media: 'audio', peer: '', privateGroupId: '' });
  await expect.element(page.getByText('There are no calls with Tor')).toBeVisible();
});
