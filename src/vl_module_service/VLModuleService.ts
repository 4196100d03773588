import type { Localized } from '../vl_localizable/Localized.ts';

/**
 * Lets feature modules call each other without importing each other. `Modules` says what each of them offers;
 * a page is a function too, whose promise resolves when the page closes:
 * `{ vl_chat: { ContactUserInfoPage(user: { pubkey: string }): Promise<void> } }`.
 */
export class VLModuleService<Modules extends object> {
  private readonly modules: Partial<Modules> = {};

  constructor(private readonly localized: Localized) {}

  /**
   * Registers a module, which can be called at once. Resolves when its texts are there. The first one of a name stays.
   */
  async registerFeatureModule<Name extends keyof Modules & string>(
    moduleName: Name,
    module: Modules[Name],
  ): Promise<void> {
    this.modules[moduleName] ??= module;
    await this.localized.registerLocale(moduleName);
  }

  /** `module('vl_chat')?.ContactUserInfoPage({ pubkey })`: nothing happens in an app without that module. */
  module<Name extends keyof Modules>(moduleName: Name): Partial<Modules>[Name] {
    return this.modules[moduleName];
  }
}
