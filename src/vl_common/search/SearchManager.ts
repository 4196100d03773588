import { ValueNotifier } from '../../platform/ValueNotifier.ts';

const TYPING_PAUSE = 300;
const MOST_RESULTS = 50;

export type SearchState = 'idle' | 'typing' | 'searching' | 'completed' | 'error';

export interface SearchResult<Found> {
  readonly results: readonly Found[];
  readonly state: SearchState;
  readonly error?: string;
  /** More was found than is shown. */
  readonly hasMore: boolean;
}

const IDLE = { results: [], state: 'idle', hasMore: false } as const;

/** Searches while people type. Results of earlier searches are dropped. */
export abstract class SearchManager<Found> {
  readonly resultNotifier = new ValueNotifier<SearchResult<Found>>(IDLE);
  private timer: ReturnType<typeof setTimeout> | undefined;
  private lastSearch = 0;

  protected abstract searchLocally(query: string): readonly Found[];

  /** Searches outside of this device. What `searchLocally` has found, too, is shown once. */
  protected abstract searchRemotely(query: string): Promise<readonly Found[]>;

  search(text: string): void {
    const query = this.begin(text);
    if (!query) return;
    this.show('typing', this.resultNotifier.value.results);
    this.timer = setTimeout(() => this.performSearch(query), TYPING_PAUSE);
  }

  /** For the keyboard's search key. */
  async searchImmediate(text: string): Promise<void> {
    const query = this.begin(text);
    if (query) await this.performSearch(query);
  }

  dispose(): void {
    this.begin('');
  }

  private begin(text: string): string {
    clearTimeout(this.timer);
    this.lastSearch++;
    const query = text.trim();
    if (!query) this.resultNotifier.value = IDLE;
    return query;
  }

  private async performSearch(query: string): Promise<void> {
    const search = this.lastSearch;
    try {
      const local = this.searchLocally(query);
      if (local.length >= MOST_RESULTS) return this.show('completed', local);
      this.show('searching', local);
      const remote = await this.searchRemotely(query).catch((error) => {
        console.error('Remote search failed:', error);
        return [];
      });
      if (search === this.lastSearch) this.show('completed', [...new Set([...local, ...remote])]);
    } catch (error) {
      this.resultNotifier.value = { ...IDLE, state: 'error', error: String(error) };
    }
  }

  private show(state: SearchState, found: readonly Found[]): void {
    const results = found.slice(0, MOST_RESULTS);
    this.resultNotifier.value = { results, state, hasMore: found.length > MOST_RESULTS };
  }
}
