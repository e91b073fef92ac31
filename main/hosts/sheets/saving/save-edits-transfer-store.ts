// Cell edits that come ahead of a save, because one message should not hold them all. Each page of the sheets editor has a store.

import { MAX_SAVE_EDITS_TOTAL, type WorkbookSaveEditsBegin, type WorkbookSaveEditsChunk } from '../../../xlsx/contract'

const MAX_OPEN_TRANSFERS = 4
const TRANSFER_IDLE_EXPIRY_MS = 120_000
const SWEEP_INTERVAL_MS = TRANSFER_IDLE_EXPIRY_MS / 4

interface Transfer {
  sessionId: string
  /** How many edits the page announced. */
  total: number
  /** Texts take less memory than edits, and go to the thread that writes as they are. */
  chunks: string[]
  received: number
  lastActivityMs: number
}

export class SaveEditsTransferStore {
  readonly #transfers = new Map<string, Transfer>()
  /** Runs while there is a transfer. */
  #sweepTimer: NodeJS.Timeout | undefined

  begin({ sessionId, transferId, total }: WorkbookSaveEditsBegin, nowMs = Date.now()): void {
    this.sweep(nowMs)
    if (this.#transfers.has(transferId)) throw new Error('Save transfer already exists.')
    if (this.#transfers.size >= MAX_OPEN_TRANSFERS) throw new Error('Too many open save transfers.')
    this.#transfers.set(transferId, { sessionId, total, chunks: [], received: 0, lastActivityMs: nowMs })
    this.#syncSweepTimer()
  }

  /** `count` edits, which have been checked. */
  addChunk({ sessionId, transferId, seq, editsJson }: WorkbookSaveEditsChunk, count: number, nowMs = Date.now()): void {
    this.sweep(nowMs)
    const transfer = this.#own(transferId, sessionId)
    const received = transfer.received + count
    if (seq !== transfer.chunks.length) this.#drop(transferId, 'Save transfer chunk out of order.')
    if (received > Math.min(transfer.total, MAX_SAVE_EDITS_TOTAL)) this.#drop(transferId, 'Save transfer exceeds its declared size.')
    transfer.chunks.push(editsJson)
    transfer.received = received
    transfer.lastActivityMs = nowMs
  }

  /** Hands over the chunks. A transfer serves one request, also when that fails because edits are missing. */
  take(transferId: string, sessionId: string): string[] {
    const { received, total, chunks } = this.#own(transferId, sessionId)
    this.discard(transferId, sessionId)
    if (received !== total) throw new Error('Save transfer is incomplete.')
    return chunks
  }

  /** Nothing to complain about when there is no such transfer: pages clean up after failures without knowing what is left. */
  discard(transferId: string, sessionId: string): void {
    if (this.#transfers.get(transferId)?.sessionId === sessionId) this.#transfers.delete(transferId)
    this.#syncSweepTimer()
  }

  discardSession(sessionId: string): void {
    this.#deleteWhere(transfer => transfer.sessionId === sessionId)
  }

  /** Drops what a page has forgotten. */
  sweep(nowMs = Date.now()): void {
    this.#deleteWhere(transfer => nowMs - transfer.lastActivityMs > TRANSFER_IDLE_EXPIRY_MS)
  }

  dispose(): void {
    this.#deleteWhere(() => true)
  }

  #own(transferId: string, sessionId: string): Transfer {
    const transfer = this.#transfers.get(transferId)
    if (transfer?.sessionId !== sessionId) throw new Error('Unknown save transfer.')
    return transfer
  }

  #drop(transferId: string, reason: string): never {
    this.#deleteWhere((_, id) => id === transferId)
    throw new Error(reason)
  }

  #deleteWhere(isGone: (transfer: Transfer, transferId: string) => boolean): void {
    for (const [transferId, transfer] of this.#transfers) if (isGone(transfer, transferId)) this.#transfers.delete(transferId)
    this.#syncSweepTimer()
  }

  #syncSweepTimer(): void {
    if (this.#transfers.size === 0) {
      clearInterval(this.#sweepTimer)
      this.#sweepTimer = undefined
    } else this.#sweepTimer ??= setInterval(() => this.sweep(), SWEEP_INTERVAL_MS).unref()
  }
}
