// What one page knows of its documents' passwords. They are kept in memory only, and never logged.

interface DocPasswordIntent {
  /** Null: the document is to be saved without one. */
  password: string | null
  /** Rises with every intent. */
  revision: number
}

/** What a save applies, taken before it writes: the user may ask for another password meanwhile. */
export interface DocPasswordSnapshot {
  password: string | null
  /** Null for a document without a file. */
  sourcePath: string | null
  /** Missing when the password is the one that the file has already. */
  intentRevision?: number
}

export class DocPasswords {
  /** What the files on disk have now; those without a password are missing. */
  readonly #filePasswords = new Map<string, string>()
  /** What the user asked for since the last save; the document without a file has the key null. */
  readonly #intents = new Map<string | null, DocPasswordIntent>()
  #lastRevision = 0

  docPasswordFor(path: string): string | undefined {
    return this.#filePasswords.get(path)
  }

  rememberDocPassword(path: string, password: string | null): void {
    if (password === null) this.#filePasswords.delete(path)
    else this.#filePasswords.set(path, password)
  }

  /** Replaces what was asked for the same document before. */
  setDocPassword(path: string | null, password: string | null): void {
    this.#intents.set(path, { password, revision: ++this.#lastRevision })
  }

  /** The document is to get its first password, with the next save. */
  awaitsFirstPassword(path: string | null): boolean {
    return Boolean(this.#intents.get(path)?.password) && (path === null || !this.#filePasswords.has(path))
  }

  snapshotDocPassword(sourcePath: string | null): DocPasswordSnapshot {
    const intent = this.#intents.get(sourcePath)
    if (intent) return { password: intent.password, sourcePath, intentRevision: intent.revision }
    return { password: (sourcePath !== null && this.#filePasswords.get(sourcePath)) || null, sourcePath }
  }

  /** After the write. True when the user has asked for another password meanwhile, which waits for the next save. */
  commitDocPasswordSave({ password, sourcePath, intentRevision }: DocPasswordSnapshot, savedPath: string): boolean {
    this.rememberDocPassword(savedPath, password)
    const intent = this.#intents.get(sourcePath)
    this.#intents.delete(sourcePath)
    this.#intents.delete(savedPath)
    if (!intent || intent.revision === intentRevision) return false
    this.#intents.set(savedPath, intent)
    return true
  }

  renameDocPassword(oldPath: string, newPath: string): void {
    const password = this.#filePasswords.get(oldPath)
    const intent = this.#intents.get(oldPath)
    this.rememberDocPassword(oldPath, null)
    this.rememberDocPassword(newPath, password ?? null)
    this.#intents.delete(oldPath)
    if (intent) this.#intents.set(newPath, intent)
  }
}
