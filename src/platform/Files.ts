/** The app's own files. A path is names with "/" between them, and a folder is there as soon as something is in it. */
export interface Files {
  /** The names of what lies directly in a folder. One that is not there is empty. */
  list(folder: string): Promise<{ files: string[]; folders: string[] }>;
  read(path: string): Promise<Blob>;
  write(path: string, content: Blob): Promise<void>;
  /** A file, or a folder with everything in it. What is not there is removed already. */
  remove(path: string): Promise<void>;
}
