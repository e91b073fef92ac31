// The text of a local file, read by the service. Files that it does not know yet are sent to it first; then it takes its time.

import { join } from 'node:path'
import { recordOf, textOf, type JsonRecord } from '../../../common'
import { projectUuid } from '../../../common/service-input'
import { readStateFile, writeStateFile } from '../../files'
import { MAX_UPLOAD_BYTES, fileState, sendDocument, type CloudAccount, type CloudDocuments } from '../documents'
import { KestroHttpError } from '../errors'
import { failureOf } from '../failures'
import { follow, type Wait } from '../follow'
import { pathKey } from '../paths'
import type { DocumentTextErrorCode, DocumentTextProgress, DocumentTextResult, DocumentTextValue } from '../records/document-text'
import { readScanMode } from './scan-mode'
import { splitPages } from './text-pages'

/**
 * An unset, unreadable or zero value falls back to 2000, since both NaN and 0 are falsy.
 */
const POLL_INTERVAL_MS = Number(process.env.KESTRO_TEXT_POLL_MS) || 2000
const WAIT_CEILING_MS = 20 * 60 * 1000
const SLICE_CHARS = 40_000

/**
 * The same status can mean two things: 429 with rate_limited is 'busy', and 429 without it is
 * 'quota'.
 */
const CODES: Record<string, DocumentTextErrorCode> = {
  '400 unsupported_file': 'unsupported',
  '403 insufficient_scope': 'reauthorize',
  '404': 'not-found',
  '413': 'too-large',
  '429 rate_limited': 'busy',
  '429': 'quota',
}

export interface DocumentTextOptions {
  /** Where a file that is sent belongs. */
  projectUuid?: string | null
  /** The service reads the document anew, after it has failed. */
  retry?: boolean
  /** The user has agreed that this file is sent. */
  consent?: boolean
}

export interface DocumentTextsParts {
  documents: CloudDocuments
  settingsPath: string
  tell: (progress: DocumentTextProgress) => void
  wait?: Wait
}

/** One request, from its first look at the file to its answer. */
interface Run extends DocumentTextOptions {
  path: string
  isCancelled: boolean
  /** What is known so far. */
  documentId: string | null
  /**
   * Null when no version is known; the kept text is then filed under "active".
   */
  versionId: number | null
  reused: boolean
  /** As the service told it last. */
  status: JsonRecord
}

type Refusal = Extract<DocumentTextResult, { ok: false }>

/**
 * Brings a file to its text in steps: look for a kept text, send the file if it is not known, then
 * ask for the status until the service has finished. Progress is told along the way. Thrown errors
 * become refusals in #answer, so callers check ok instead of catching.
 */
export class DocumentTexts {
  readonly #running = new Map<string, { run: Run; result: Promise<DocumentTextResult> }>()

  constructor(private readonly parts: DocumentTextsParts) {}

  /** Requests for the same file share one answer, unless they want it read anew. */
  ensureDocumentText(path: string, options: DocumentTextOptions = {}): Promise<DocumentTextResult> {
    const key = pathKey(path)
    const running = this.#running.get(key)
    if (running && !options.retry) return running.result
    const run: Run = { ...options, path, isCancelled: false, documentId: null, versionId: null, reused: false, status: {} }
    const result = this.#answer(run).finally(() => {
      // A retry replaces the entry of a run that is still going. When the older run ends, it must
      // not remove the newer one, hence the comparison.
      if (this.#running.get(key)?.run === run) this.#running.delete(key)
    })
    this.#running.set(key, { run, result })
    return result
  }

  /** Nobody waits for it any more; the service goes on reading. */
  cancelDocumentText(path: string): void {
    const running = this.#running.get(pathKey(path))
    // Only sets a flag, which is seen at the next look at the status. A sending that has begun is
    // still finished.
    if (running) running.run.isCancelled = true
  }

  async #answer(run: Run): Promise<DocumentTextResult> {
    const result = await this.#read(run).catch((error: unknown) => {
      const { code, message } = failureOf(error, CODES)
      return refusal(run, code, message)
    })
    if (result.ok) this.#tell(run, 'ready', result.value)
    else if (!['needs-consent', 'cancelled'].includes(result.code)) this.#tell(run, 'failed', undefined, result)
    return result
  }

  async #read(run: Run): Promise<DocumentTextResult> {
    const { documents, settingsPath, wait } = this.parts
    const account = documents.account()
    const known = documents.sentMetaFor(run.path)
    // Comes before any progress is told and before anything is sent. A file that was sent earlier
    // does not need consent again.
    if (!known && !run.consent && readScanMode(settingsPath) === 'ask') return refusal(run, 'needs-consent')
    this.#tell(run, 'checking')
    if (known) {
      Object.assign(run, { documentId: known.docId, versionId: known.versionId, reused: true })
      // A kept text answers without asking the service. A retry skips it, or the old text would
      // come back instead of a new reading.
      const kept = run.retry ? undefined : readKept(account, run)
      if (kept) return { ok: true, value: kept }
      if (run.retry) await readAnew(account, known.docId)
    } else {
      const file = fileState(run.path)
      if (!file) return refusal(run, 'not-found')
      // Checked here so that a file that is too large is refused before its upload begins.
      if (file.size > MAX_UPLOAD_BYTES) return refusal(run, 'too-large')
      this.#tell(run, 'uploading')
      await send(account, run)
    }
    // The answer to the sending tells the first status.
    let isFresh = run.status.status !== undefined
    const look = async (): Promise<DocumentTextResult | undefined> => {
      if (run.isCancelled) return refusal(run, 'cancelled')
      if (!isFresh) run.status = recordOf(await account.json(`/api/office/documents/${run.documentId}/status`))
      isFresh = false
      return this.#outcome(account, run)
    }
    // follow gives nothing when the longest wait has passed without an outcome.
    return (await follow({ look, pauseMs: POLL_INTERVAL_MS, longestMs: WAIT_CEILING_MS }, wait)) ?? refusal(run, 'timeout')
  }

  /** Nothing while the service is still reading. */
  async #outcome(account: CloudAccount, run: Run): Promise<DocumentTextResult | undefined> {
    const { status, chars, errorMessage } = run.status
    // A count that is absent becomes NaN and fails the comparison, so a completed document without
    // text falls through to the refusal below.
    if (status === 'COMPLETED' && Number(chars) > 0) {
      const value = valueOf(run, await readText(account, run.documentId!))
      keep(account, value)
      return { ok: true, value }
    }
    if (status === 'COMPLETED' || status === 'FAILED') {
      return refusal(run, 'failed', textOf(errorMessage) || (status === 'COMPLETED' ? 'no text' : null))
    }
    // Any other status counts as still being read, and returning undefined makes follow look
    // again.
    this.#tell(run, 'processing')
    return undefined
  }

  #tell(run: Run, phase: DocumentTextProgress['phase'], value?: DocumentTextValue, failure?: Refusal): void {
    const { path, documentId, reused } = run
    // Before there is a value, the page count and method come from the last status, so progress
    // can show them early.
    const { pageCount, method } = value ?? statusOf(run)
    const error = failure ? { code: failure.code, message: failure.message } : null
    this.parts.tell({ path, phase, documentId, reused, pageCount, chars: value?.chars ?? 0, method, error })
  }
}

async function send(account: CloudAccount, run: Run): Promise<void> {
  const uuid = projectUuid(run.projectUuid)
  // The turn is taken per path, so that two sendings of the same file do not overlap.
  const sent = await account.turns.take(run.path, () => sendDocument(account, run.path, uuid ? { target: { projectUuid: uuid } } : {}))
  // The file has grown since it was looked at.
  if (!sent) throw new KestroHttpError(413)
  const { docId, reused, answer } = sent
  const versionId = account.copies.find(run.path)?.versionId ?? null
  Object.assign(run, { documentId: docId, reused, versionId, status: answer })
  // The service already had this document and had failed to read it, so it is asked to read again.
  // The old status is then emptied; otherwise the first look would take that failure for the new
  // result.
  if (!reused || answer.status !== 'FAILED') return
  await readAnew(account, docId)
  run.status = {}
}

/** A document that is being read already is only waited for. */
async function readAnew(account: CloudAccount, docId: string): Promise<void> {
  try {
    const { body } = await account.success(`/api/office/documents/${docId}/retry`, { method: 'POST' })
    // The body is not used, and cancelling it releases the connection.
    await body?.cancel()
  } catch (error) {
    if (!(error instanceof KestroHttpError) || error.status !== 409) throw error
  }
}

async function readText(account: CloudAccount, docId: string): Promise<string> {
  let text = ''
  for (;;) {
    // The offset is the length gathered so far. A text of 90,000 characters takes three requests,
    // at 0, 40,000 and 80,000.
    const slice = recordOf(await account.json(`/api/office/documents/${docId}/text?offset=${text.length}&limit=${SLICE_CHARS}`))
    const piece = textOf(slice.text)
    text += piece
    // An empty piece ends the loop even if the service says there is more, because the offset
    // would not move and the same request would repeat forever.
    if (slice.truncated !== true || piece === '') return text
  }
}

function valueOf(run: Run, text: string): DocumentTextValue {
  const { documentId, versionId, reused } = run
  // The length is counted from the text that was read, not taken from the status.
  return { documentId: documentId!, versionId, ...statusOf(run), chars: text.length, text, pages: splitPages(text), reused }
}

function statusOf({ status: { pageCount, processingMethod } }: Run): Pick<DocumentTextValue, 'pageCount' | 'method'> {
  return { pageCount: typeof pageCount === 'number' ? pageCount : null, method: textOf(processingMethod) || null }
}

function readKept(account: CloudAccount, { documentId, versionId }: Run): DocumentTextValue | undefined {
  const { cachedAt: _, ...kept } = recordOf(readStateFile(keptPath(account, documentId!, versionId)))
  // A file that is missing or has no text gives undefined, and the service is asked instead.
  const isWhole = typeof kept.text === 'string' && kept.documentId === documentId
  // The stored value may say false from the run that first sent the file; taken from the kept copy
  // it is a reuse.
  return isWhole ? { ...(kept as unknown as DocumentTextValue), reused: true } : undefined
}

function keep(account: CloudAccount, value: DocumentTextValue): void {
  try {
    writeStateFile(keptPath(account, value.documentId, value.versionId), { ...value, cachedAt: Date.now() })
  } catch (error) {
    // Failing to keep the text costs only a new request next time; the caller still gets the text.
    console.warn('[kestro-documents] a text could not be kept:', error)
  }
}

function keptPath(account: CloudAccount, documentId: string, versionId: number | null): string {
  // The version is part of the name, so the text of one version is not given out for another.
  return join(account.folder, 'text', documentId, `${versionId ?? 'active'}.json`)
}

function refusal({ documentId }: Run, code: DocumentTextErrorCode, message: string | null = null): Refusal {
  // The document id is null when the refusal comes before the service has the file, as with
  // missing consent.
  return { ok: false, code, message, documentId }
}
