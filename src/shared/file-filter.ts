/** One kind of file that a file dialog offers. */
export interface FileFilter {
  name: string;
  /** Extensions without the dot. */
  extensions: string[];
}
