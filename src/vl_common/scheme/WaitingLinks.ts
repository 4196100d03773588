import type { VLCacheManager } from '../../vl_cache_manager/VLCacheManager.ts';

const INVITATION = 'waiting_invitation';
const OTHER = 'waiting link';

/** In letters. Any web page can open such links, and there is little room among the settings. */
const LONGEST = 10_000;

/**
 * Links that have opened the app wait here until somebody is signed in and has followed them. An invitation stays also
 * when the app is closed meanwhile, until it is ten weeks old: people would have to find it again among their messages.
 * Of two invitations the later one counts.
 */
export class WaitingLinks {
  constructor(private readonly cache: VLCacheManager) {}

  /** It may still turn out not to work. */
  get invitation(): string | undefined {
    const link = this.cache.getData(INVITATION, undefined);
    return typeof link === 'string' ? link : undefined;
  }

  /** Any other link waits only in its tab. */
  get other(): string | undefined {
    return sessionStorage.getItem(OTHER) ?? undefined;
  }

  keep(link: string): void {
    if (isInvitation(link)) void this.cache.saveData(INVITATION, link);
    else sessionStorage.setItem(OTHER, link);
  }

  forget(link: string): void {
    if (isInvitation(link)) this.forgetInvitation();
    else sessionStorage.removeItem(OTHER);
  }

  /** Call it as soon as people have answered: the next start would ask them again. */
  forgetInvitation(): void {
    void this.cache.saveData(INVITATION, undefined);
  }
}

/** What is shared from other apps may have such an address in its text. */
function isInvitation(link: string): boolean {
  return link.length <= LONGEST && /^[^?]*\/invite\/?\?/i.test(link);
}
