/** The app's own files. A path is names with "/" between them, and a folder is there as soon as something is in it. */
export interface Files {
  /** Returns the names of what lies directly in a folder. A folder that is not there counts as empty. */
  list(folder: string): Promise<{ files: string[]; folders: string[] }>;
  read(path: string): Promise<Blob>;
  write(path: string, content: Blob): Promise<void>;
  /** Removes a file, or a folder with everything in it. It is no failure when there is none. */
  remove(path: string): Promise<void>;
}
