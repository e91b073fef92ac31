// Signatures that the user keeps for later, the newest first.

import { randomUUID } from 'node:crypto'
import { readFile, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { errorCode } from '../../../common'
import { Turns, writeFileAtomic } from '../../files'
import type { SavedSignature, SignatureData } from './channels'

const MAX_SAVED_SIGNATURES = 10
/** One stroke has two points at least. */
const SHORTEST_STROKE = 4
/** In letters. All are read whenever somebody signs; the largest picture that a page makes of one has less. */
const MOST_LETTERS = 10_000_000

interface StoredList {
  signatures: SavedSignature[]
  isDamaged: boolean
}

export class Signatures {
  readonly #path: string
  /** One request works on what the one before it has left. */
  readonly #turns = new Turns()

  constructor(userData: string) {
    this.#path = join(userData, 'pdf-signatures.json')
  }

  /** Empty when the file cannot be read. */
  list(): Promise<SavedSignature[]> {
    return this.#inTurn(async () => {
      try {
        return (await this.#read()).signatures
      } catch (error) {
        console.warn('[pdf] the saved signatures could not be read:', error)
        return []
      }
    })
  }

  /** One that is there already moves to the top. What is no signature changes nothing. */
  add(data: unknown): Promise<SavedSignature[]> {
    return this.#change(signatures => {
      if (!isSignatureData(data) || looks(data).length > MOST_LETTERS) return signatures
      const others = signatures.filter(signature => !isSame(signature.data, data))
      return [{ id: randomUUID(), createdAt: Date.now(), data }, ...others].slice(0, MAX_SAVED_SIGNATURES)
    })
  }

  remove(id: string): Promise<SavedSignature[]> {
    return this.#change(signatures =>
      signatures.some(signature => signature.id === id) ? signatures.filter(signature => signature.id !== id) : signatures,
    )
  }

  #change(change: (signatures: SavedSignature[]) => SavedSignature[]): Promise<SavedSignature[]> {
    return this.#inTurn(async () => {
      // A file that is locked for a moment must not be taken for an empty one: this fails.
      const { signatures, isDamaged } = await this.#read()
      const changed = change(signatures)
      if (changed === signatures) return signatures
      if (isDamaged) await rename(this.#path, `${this.#path}.damaged`)
      await writeFileAtomic(this.#path, JSON.stringify(changed))
      return changed
    })
  }

  async #read(): Promise<StoredList> {
    const content = await readFile(this.#path, 'utf8').catch(error => {
      if (errorCode(error) === 'ENOENT') return '[]'
      throw error
    })
    try {
      return { signatures: validSignatures(JSON.parse(content)), isDamaged: false }
    } catch {
      return { signatures: [], isDamaged: true }
    }
  }

  #inTurn<Result>(job: () => Promise<Result>): Promise<Result> {
    return this.#turns.take(this.#path, job)
  }
}

function validSignatures(value: unknown): SavedSignature[] {
  const found = new Map<string, SavedSignature>()
  for (const entry of Array.isArray(value) ? value : []) {
    const { id, createdAt, data } = (entry ?? {}) as Partial<SavedSignature>
    if (typeof id !== 'string' || id === '' || found.has(id) || !isSignatureData(data)) continue
    found.set(id, { id, createdAt: Number.isFinite(createdAt) ? createdAt! : 0, data })
  }
  return [...found.values()]
}

function isSignatureData(value: unknown): value is SignatureData {
  const { kind, width, height, image, paths } = (value ?? {}) as Record<string, unknown>
  if (!isLength(width) || !isLength(height)) return false
  if (kind === 'image') return typeof image === 'string' && image !== ''
  return kind === 'strokes' && Array.isArray(paths) && paths.length > 0 && paths.every(isStroke)
}

function isLength(value: unknown): boolean {
  return Number.isFinite(value) && (value as number) > 0
}

function isStroke(value: unknown): boolean {
  return Array.isArray(value) && value.length >= SHORTEST_STROKE && value.every(Number.isFinite)
}

/** Other fields than these do not count. */
function isSame(one: SignatureData, other: SignatureData): boolean {
  return looks(one) === looks(other)
}

function looks(data: SignatureData): string {
  return JSON.stringify([data.kind, data.width, data.height, data.kind === 'image' ? data.image : data.paths])
}
