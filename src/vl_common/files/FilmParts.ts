import type { Files } from '../../platform/Files.ts';

/** The file in a film's folder that says what is known of it. All others are parts, named by where they begin and end. */
const FACTS = 'film';

interface Facts {
  /** In bytes, as it lies on its server. 0 while that is not known. */
  size: number;
  /** When somebody has begun to watch it last, in milliseconds. 0 if nobody has. */
  watched: number;
  /** It is what its sender has locked. */
  isProven: boolean;
}

interface Part {
  start: number;
  /** The first byte that is not in it. */
  end: number;
}

/** What this device has of a film, as it lies on its server. Each part is a file, so what was kept survives a crash. */
export class FilmParts {
  private constructor(
    private readonly files: Files,
    private readonly folder: string,
    private facts: Facts,
    private parts: readonly Part[],
  ) {}

  static async open(files: Files, folder: string): Promise<FilmParts> {
    const { files: names } = await files.list(folder);
    const text = names.includes(FACTS) && (await (await files.read(`${folder}/${FACTS}`)).text());
    const facts = text ? JSON.parse(text) : { size: 0, watched: 0, isProven: false };
    const parts = names
      .filter((name) => name !== FACTS)
      .map((name) => {
        const [start = 0, end = 0] = name.split('-').map(Number);
        return { start, end };
      });
    return new FilmParts(files, folder, facts, parts);
  }

  get size(): number {
    return this.facts.size;
  }

  get watched(): number {
    return this.facts.watched;
  }

  get isProven(): boolean {
    return this.facts.isProven;
  }

  /** Whether nothing is missing. */
  get isWhole(): boolean {
    return this.size > 0 && this.firstGap === this.size;
  }

  async note(facts: Partial<Facts>): Promise<void> {
    this.facts = { ...this.facts, ...facts };
    await this.files.write(`${this.folder}/${FACTS}`, new Blob([JSON.stringify(this.facts)]));
  }

  async keep(start: number, content: Blob): Promise<void> {
    const part = { start, end: start + content.size };
    await this.files.write(this.pathOf(part), content);
    this.parts = [...this.parts, part];
  }

  /** Returns what is here from this byte on, or the beginning of it. */
  async read(position: number): Promise<Blob | undefined> {
    const part = this.partAt(position);
    if (!part) return undefined;
    try {
      return (await this.files.read(this.pathOf(part))).slice(position - part.start);
    } catch {
      this.parts = this.parts.filter((one) => one !== part); // it had to make room for something else
      return this.read(position);
    }
  }

  /** Returns where the next part begins that is here, at the latest `end`. */
  endOfGap(position: number, end: number): number {
    const starts = this.parts.map(({ start }) => start).filter((start) => start > position);
    return Math.min(end, ...starts);
  }

  /** The first byte that is missing. If none is, that is the film's size. */
  get firstGap(): number {
    let position = 0;
    for (let part = this.partAt(0); part; part = this.partAt(position)) position = part.end;
    return position;
  }

  /** Returns the film, if nothing is missing. */
  async whole(): Promise<Blob | undefined> {
    if (!this.isWhole) return undefined;
    const parts: Blob[] = [];
    for (let position = 0; position < this.size; ) {
      const part = await this.read(position);
      if (!part) return undefined;
      parts.push(part);
      position += part.size;
    }
    return new Blob(parts);
  }

  async forget(): Promise<void> {
    this.parts = [];
    await this.files.remove(this.folder);
  }

  private partAt(position: number): Part | undefined {
    return this.parts.find(({ start, end }) => start <= position && position < end);
  }

  private pathOf({ start, end }: Part): string {
    return `${this.folder}/${start}-${end}`;
  }
}
