import type { VLApp } from '../vl_common/utils/VLApp.ts';

/** What the feature modules offer to each other. Each is loaded when somebody first calls it. */
export async function registerModules({ modules, navigator }: VLApp): Promise<void> {
  await Promise.all([
    modules.registerFeatureModule('vl_login', {
      async joinCircle() {
        const { CircleSelectionPage } = await import('../vl_login/CircleSelectionPage.tsx');
        await navigator.pushPage(<CircleSelectionPage />, 'present');
      },
    }),
  ]);
}
