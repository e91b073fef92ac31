import type { KnownFile } from './replace-file'

/**
 * The files that a page may write, each as the page last read or wrote it. The right comes from the user: a host gives it for the tab's
 * own document, for what he chose in a dialog, and for a path that a page names only when he has dropped that file on it.
 */
export class WritableFiles {
  readonly #files = new Map<string, KnownFile>()

  grant(path: string, file: KnownFile = {}): void {
    this.#files.set(path, file)
  }

  /** Nothing when the page may not write it. Paths are compared as they are written. */
  find(path: string): KnownFile | undefined {
    return this.#files.get(path)
  }

  rename(oldPath: string, newPath: string): void {
    const file = this.#files.get(oldPath)
    this.#files.delete(oldPath)
    this.grant(newPath, file)
  }

  paths(): string[] {
    return [...this.#files.keys()]
  }
}
