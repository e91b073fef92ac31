// The password of an open document's file. It is kept in memory only, and never logged.

interface Wish {
  /** Null: the document is to be saved without one. */
  password: string | null
  /** Rises with every wish. */
  revision: number
}

export class FilePassword {
  /** What the file on disk has now. */
  #ofFile: string | null = null
  /** What the user has asked for since the last save. */
  #wish: Wish | undefined
  #lastRevision = 0

  get ofFile(): string | null {
    return this.#ofFile
  }

  /** The document is to get its first password, with the next save. */
  get isFirstAwaited(): boolean {
    return this.#ofFile === null && Boolean(this.#wish?.password)
  }

  /** The user has asked for another one since the last save began. */
  get isAwaited(): boolean {
    return this.#wish !== undefined
  }

  opened(password: string | null): void {
    this.#ofFile = password
  }

  /** Replaces what was asked for before. */
  ask(password: string | null): void {
    this.#wish = { password, revision: ++this.#lastRevision }
  }

  /** What a save applies. Taken before it writes: the user may ask for another one meanwhile, which waits for the next save. */
  take(): { password: string | null; saved: () => void } {
    const wish = this.#wish
    const password = wish ? wish.password : this.#ofFile
    const saved = (): void => {
      this.#ofFile = password
      if (this.#wish?.revision === wish?.revision) this.#wish = undefined
    }
    return { password, saved }
  }
}
