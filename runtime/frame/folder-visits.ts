// Where the user of a file dialog is on the disk, which the main process reads. A quick hand goes on, or types a name and presses Enter,
// before the files are there: answers for an earlier folder come too late.

import type { FileDetails, FolderListing, FoundPath } from '../folder-listing'
import { ask } from './document'

export class FolderVisits {
  /** The listing of the folder that is on show. */
  listing: FolderListing = { path: '', separator: '/', entries: [] }
  readonly start: Promise<{ folder: string; name: string }>
  #here: string | undefined
  #count = 0

  constructor(startPath: string | undefined) {
    this.start = ask('files.start', startPath) as Promise<{ folder: string; name: string }>
  }

  get hasBegun(): boolean {
    return this.#here !== undefined
  }

  /** False when the user has gone on meanwhile. */
  async go(folder: string): Promise<boolean> {
    this.#here = folder
    const listing = await this.#unlessLeft(ask('files.list', folder) as Promise<FolderListing>, ++this.#count)
    if (listing) this.listing = listing
    return listing !== undefined
  }

  /** Undefined when the user has gone on meanwhile. */
  details(names: readonly string[]): Promise<(FileDetails | null)[] | undefined> {
    return this.#unlessLeft(ask('files.details', this.listing.path, names) as Promise<(FileDetails | null)[]>, this.#count)
  }

  /** Nobody waits for answers any more. */
  end(): void {
    this.#count++
  }

  async here(): Promise<string> {
    return this.#here ?? (await this.start).folder
  }

  async find(typed: string): Promise<FoundPath> {
    return (await ask('files.find', await this.here(), typed)) as FoundPath
  }

  pathOf(file: string): string {
    const { path, separator } = this.listing
    return `${path}${path.endsWith(separator) ? '' : separator}${file}`
  }

  async #unlessLeft<Answer>(answer: Promise<Answer>, visit: number): Promise<Answer | undefined> {
    const given = await answer
    return visit === this.#count ? given : undefined
  }
}
