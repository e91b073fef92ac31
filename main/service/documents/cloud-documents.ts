// The user's documents at the service, with their copies on this computer. One account is served at a time; what was begun for another
// ends as "signed-out".

import { stat } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { errorCode } from '../../../common'
import { documentId, projectUuid } from '../../../common/service-input'
import { nameFromOutside } from '../../files'
import type { KestroClient } from '../client'
import { KestroHttpError, KestroNotSignedInError } from '../errors'
import { failureOf } from '../failures'
import type {
  CloudDocsQuery,
  CloudDocumentPage,
  CloudDownloadProgress,
  CloudError,
  CloudErrorCode,
  CloudOpenResult,
  CloudSaveEvent,
  CloudUploadResult,
  CloudUploadTarget,
} from '../records/cloud-documents'
import type { BegunFiles } from './begun-files'
import { CloudAccount, accountFolder, cloudFolder, type UserId, type FilesBeside } from './cloud-account'
import { readCurrentFile, readOwnName } from './current-file'
import { fileState, holdsUnsentWork, isAsExchanged, isSameState, type CloudFileMeta } from './known-copies'
import { readKeptList, readList } from './listing'
import { lastCopyOf, openDocument, type OpenOptions } from './opening'
import { prune } from './pruning'
import { SaveWatch } from './save-watch'
import { sendDocument, sendVersion } from './sending'
import { download, type TellProgress } from './transfer'

export interface CloudOpenOptions extends Pick<OpenOptions, 'projectUuid' | 'knownName' | 'wanted'> {
  onProgress?: (progress: CloudDownloadProgress) => void
}

const PATIENCE_MS = 1_000
const FAILED: CloudError = { status: 'error', code: 'failed' }
const CODES: Record<string, CloudErrorCode> = { '403 insufficient_scope': 'reauthorize', '413': 'too-large', '429': 'limit' }
/** The codes of failures on this computer. */
const OWN_CODES = new Map<string | undefined, CloudErrorCode>([
  ['ENOSPC', 'disk-full'],
  ['EDQUOT', 'disk-full'],
  ['too-large', 'too-large'],
])

const NOTHING_BESIDE: FilesBeside = { takeInside: async (_, bytes) => bytes, putBeside: async () => undefined }

export class CloudDocuments {
  #userId: UserId | null = null
  /** A new sign-in of another user may be there before anybody says whose it is. */
  #token: string | undefined
  #account: CloudAccount | undefined
  /** By folder: what was begun before a sign-out goes on with the same records after it. */
  readonly #accounts = new Map<string, CloudAccount>()
  #watch: SaveWatch | undefined
  /** Under way: downloads by document, uploads by file. */
  readonly #transfers = new Map<string, Set<AbortController>>()

  constructor(
    private readonly client: KestroClient,
    private readonly userDataFolder: string,
    private readonly filesBeside: FilesBeside = NOTHING_BESIDE,
    /** What the user has written in the file's tab goes into the file. False when he does not save it. */
    readonly saveOpen: (path: string) => Promise<boolean> = async () => true,
  ) {}

  /** Nothing when nobody is signed in. */
  setCloudAccount(userId: UserId | null): void {
    this.#token = this.client.tokens.current
    if (userId === this.#userId) return
    this.stopWatchingCloudCache()
    this.#userId = userId
    this.#account = undefined
  }

  /** Fails with `KestroNotSignedInError` when nobody is signed in. */
  account(): CloudAccount {
    this.#account ??= this.#openAccount()
    return this.#account
  }

  /** Holds the folders of all accounts. */
  get cloudFolder(): string {
    return cloudFolder(this.userDataFolder)
  }

  /** Nothing when nobody is signed in. */
  get begunFiles(): BegunFiles | undefined {
    return this.#userId === null ? undefined : this.account().begun
  }

  /** Where everything that belongs to the account lies. Fails like `account`. */
  cloudAccountRoot(): string {
    return this.account().folder
  }

  /** Nothing when there is no answer; for the first page without a search, the one kept from last time. */
  async listDocuments(query: CloudDocsQuery): Promise<CloudDocumentPage | null> {
    return this.#userId === null ? null : readList(this.account(), query)
  }

  listCached(): CloudDocumentPage | null {
    return this.#userId === null ? null : readKeptList(this.account())
  }

  /** A copy of the current version, downloaded unless one is here. */
  openCloudDocument(id: unknown, { onProgress, ...options }: CloudOpenOptions = {}): Promise<CloudOpenResult> {
    return this.#answer<CloudOpenResult>('open', async account => {
      const docId = documentId(id)
      if (!docId) return FAILED
      const result = await this.#transferring<CloudOpenResult>(docId, cancelled =>
        openDocument(account, docId, {
          ...options,
          projectUuid: projectUuid(options.projectUuid),
          tell: progressOf(docId, onProgress),
          cancelled,
        }),
      )
      if (result.status === 'opened') this.#watch?.follow(result.localPath)
      return result
    })
  }

  /**
   * What opens when the user picks this file in a list: a copy of the document's current version, if the service has a newer one. Nothing for
   * a copy with changes of his own, and for one that the lists show beside a newer one: they stay what they are. So does one of which
   * `hasLeftWork` knows changes that were never saved.
   */
  currentCopy(localPath: string, hasLeftWork: () => Promise<boolean>): Promise<string> | undefined {
    const meta = this.cloudMetaFor(localPath)
    if (!meta || !isAsExchanged(meta, fileState(localPath))) return undefined
    const account = this.account()
    if (!account.copies.isOwnCopy(localPath) || lastCopyOf(account, meta.docId)?.localPath !== meta.localPath) return undefined
    const bring = async (): Promise<string> => {
      if (await hasLeftWork()) return localPath
      const opened = await this.openCloudDocument(meta.docId, { projectUuid: meta.projectUuid, knownName: meta.name, wanted: 'current' })
      return opened.status === 'opened' ? opened.localPath : localPath
    }
    return bring()
  }

  /** To a place of the user's choice. What he does with it there is nobody's business. */
  async downloadCopy(
    id: unknown,
    targetPath: string,
    onProgress?: CloudOpenOptions['onProgress'],
  ): Promise<'copied' | 'canceled' | 'error'> {
    const docId = documentId(id)
    if (!docId) return 'error'
    const result = await this.#answer('copy', account =>
      this.#transferring<{ status: 'copied' | 'canceled' }>(docId, async cancelled => {
        const { url } = await readCurrentFile(account, docId, { signal: cancelled })
        const options = { tell: progressOf(docId, onProgress), cancelled }
        await account.turns.take(targetPath, () => download(account, url, targetPath, options))
        return { status: 'copied' }
      }),
    )
    return result.status
  }

  /** The user does not want to wait for a document from the service, or for a file on its way there. */
  cancelTransfer(docIdOrPath: string): void {
    for (const cancelling of this.#transfers.get(docIdOrPath) ?? []) cancelling.abort()
  }

  /** A file name for a copy. */
  async cloudDocumentName(id: unknown): Promise<string> {
    const docId = documentId(id)
    if (!docId) return 'document'
    const name = await readOwnName(this.account(), docId).catch(() => '')
    return name ? nameFromOutside(name) : `document-${docId}`
  }

  /** What the user has saved in a copy becomes the document's next version. `force` covers a version of somebody else. */
  uploadVersion(localPath: string, { force = false } = {}): Promise<CloudUploadResult> {
    return this.#upload<CloudUploadResult>(localPath, async (account, signal) => {
      const meta = account.copies.find(localPath)
      return meta ? sendVersion(account, meta, force, signal) : FAILED
    })
  }

  /** Nothing for a file that stands for no document, or no longer for one at the service: it can become a document of its own. */
  uploadCopy(localPath: string): Promise<CloudUploadResult | null> {
    return this.#upload<CloudUploadResult | null>(localPath, async (account, signal) => {
      const meta = account.copies.find(localPath)
      try {
        return meta ? await sendVersion(account, meta, false, signal) : null
      } catch (error) {
        if (error instanceof KestroHttpError && error.status === 404) return null
        throw error
      }
    })
  }

  /** At the next start he is asked again, unless he has answered by then. */
  userIsAsked(meta: CloudFileMeta): void {
    this.account().copies.remember({ ...meta, isAsked: true })
  }

  /** The user does not want this save to be sent. He is asked again after the next one. */
  keepHere(localPath: string): void {
    const meta = this.cloudMetaFor(localPath)
    const keptHere = fileState(localPath)
    if (meta && keptHere) this.account().copies.remember({ ...meta, keptHere, isAsked: undefined })
    else this.begunFiles?.keepHere(localPath)
  }

  /** What he has saved, the service does not have, and he has not decided about. Files on drives that do not answer are left out. */
  async unanswered(): Promise<string[]> {
    if (this.#userId === null) return []
    const { copies, begun } = this.account()
    const own = copies.all().filter(({ localPath, isAsked }) => isAsked || copies.isOwnCopy(localPath))
    const there = await pathsThere([...own.map(({ localPath }) => localPath), ...begun.unanswered()])
    return there.filter(path => {
      const meta = copies.find(path)
      return begun.isUnanswered(path) || (meta && holdsUnsentWork(meta) && !isSameState(fileState(path), meta.keptHere))
    })
  }

  /** A local file becomes a document of its own, in a project or outside of all. */
  uploadNew(localPath: string, target?: CloudUploadTarget): Promise<CloudUploadResult> {
    return this.#upload<CloudUploadResult>(localPath, async (account, signal) => {
      const uuid = target && projectUuid(target.projectUuid)
      if (uuid === null) return FAILED
      const place = target && { ...target, projectUuid: uuid! }
      const sent = await sendDocument(account, localPath, { target: place, signal })
      return sent
        ? { status: 'uploaded', versionNumber: 1, documentId: sent.docId, name: sent.name, reused: sent.reused }
        : { status: 'error', code: 'too-large' }
    })
  }

  /** At the service; the copies here stay. */
  async deleteCloudDocument(id: unknown): Promise<boolean> {
    const docId = documentId(id)
    if (!docId) return false
    const result = await this.#answer('delete', async account => {
      await account.delete(`/api/documents/${docId}`)
      return { status: 'deleted' }
    })
    return result.status === 'deleted'
  }

  async pruneCloudCache(): Promise<void> {
    if (this.#userId === null) return
    await prune(this.account()).catch(error => console.warn('[kestro-documents] old copies stay:', error))
  }

  /** Until the account changes. */
  watchCloudCache(onSave: (event: CloudSaveEvent) => void): void {
    this.stopWatchingCloudCache()
    if (this.#userId !== null) this.#watch = new SaveWatch(this.account(), onSave)
  }

  stopWatchingCloudCache(): void {
    this.#watch?.close()
    this.#watch = undefined
  }

  /** A copy that somebody else has left on this computer. While nobody is signed in, all are the user's. */
  isOfOtherAccount(localPath: string): boolean {
    if (this.#userId === null) return false
    return localPath.startsWith(this.cloudFolder + sep) && !localPath.startsWith(this.cloudAccountRoot() + sep)
  }

  /** The file still stands for its document. A copy is known in the account whose it is, also when nobody is signed in. */
  fileRenamed(oldPath: string, newPath: string): void {
    const isCopy = oldPath.startsWith(this.cloudFolder + sep)
    const [owner] = relative(this.cloudFolder, oldPath).split(sep)
    if (isCopy) this.#accountIn(join(this.cloudFolder, owner!)).copies.rename(oldPath, newPath)
    else if (this.#userId !== null) this.account().copies.rename(oldPath, newPath)
  }

  /** It stands for no document, whatever an earlier file of this name was. */
  fileCreated(localPath: string): void {
    const meta = this.cloudMetaFor(localPath)
    if (meta) this.account().copies.forget([meta.localPath])
  }

  /** The document that this file stands for. */
  cloudMetaFor(localPath: string): CloudFileMeta | null {
    return this.#userId === null ? null : (this.account().copies.find(localPath) ?? null)
  }

  /**
   * The document that holds what is in this file. A file of the user's own that he has changed since he sent it counts as not sent. A copy
   * of a document always belongs to it: sent as another document, it would lose its own.
   */
  sentMetaFor(localPath: string): CloudFileMeta | null {
    const meta = this.cloudMetaFor(localPath)
    const isSent = meta && (this.account().copies.isOwnCopy(localPath) || isAsExchanged(meta, fileState(localPath)))
    return isSent ? meta : null
  }

  /** Which one a copy holds, or was made from. Asked for whole lists of files, so the disk is not. */
  versionOfCopy(localPath: string): number | null {
    const copies = this.#userId === null ? undefined : this.account().copies
    return (copies?.isOwnCopy(localPath) && copies.find(localPath)?.versionNumber) || null
  }

  projectOfCachedFile(localPath: string): string | null {
    return this.cloudMetaFor(localPath)?.projectUuid ?? null
  }

  #openAccount(): CloudAccount {
    if (this.#userId === null) throw new KestroNotSignedInError()
    return this.#accountIn(accountFolder(this.userDataFolder, this.#userId))
  }

  #accountIn(folder: string): CloudAccount {
    const known = this.#accounts.get(folder)
    if (known) return known
    const account: CloudAccount = new CloudAccount(
      folder,
      this.client,
      () => (this.#account === account ? this.#token : undefined),
      this.filesBeside,
    )
    this.#accounts.set(folder, account)
    return account
  }

  async #transferring<Result>(key: string, work: (cancelled: AbortSignal) => Promise<Result>): Promise<Result | { status: 'canceled' }> {
    const cancelling = new AbortController()
    const others = this.#transfers.get(key) ?? new Set()
    this.#transfers.set(key, others.add(cancelling))
    try {
      return await work(cancelling.signal)
    } catch (error) {
      if (cancelling.signal.aborted) return { status: 'canceled' }
      throw error
    } finally {
      others.delete(cancelling)
      if (others.size === 0) this.#transfers.delete(key)
    }
  }

  #upload<Result extends CloudUploadResult | null>(
    localPath: string,
    send: (account: CloudAccount, cancelled: AbortSignal) => Promise<Result>,
  ): Promise<Result | CloudUploadResult> {
    const upload = async (account: CloudAccount, cancelled: AbortSignal): Promise<Result> => {
      const result = await send(account, cancelled)
      if (result?.status === 'uploaded') this.#watch?.wasSent(localPath)
      return result
    }
    return this.#answer<Result | CloudUploadResult>('upload', account =>
      this.#transferring<Result | CloudUploadResult>(localPath, async cancelled =>
        (await this.saveOpen(localPath)) ? account.turns.take(localPath, () => upload(account, cancelled)) : { status: 'canceled' },
      ),
    )
  }

  async #answer<Result>(work: string, answer: (account: CloudAccount) => Promise<Result>): Promise<Result | CloudError> {
    try {
      const account = this.account()
      const result = await answer(account)
      if (!account.isBound()) throw new KestroNotSignedInError()
      return result
    } catch (error) {
      console.warn(`[kestro-documents] ${work} failed:`, error)
      return { status: 'error', code: OWN_CODES.get(errorCode(error)) ?? failureOf(error, CODES).code }
    }
  }
}

/** The user waits, and a drive may hang. */
async function pathsThere(paths: readonly string[]): Promise<string[]> {
  const isThere = (path: string): Promise<boolean> =>
    stat(path).then(
      status => status.isFile(),
      () => false,
    )
  const answers = await Promise.all(
    [...new Set(paths)].map(async path => ((await Promise.race([isThere(path), wait(PATIENCE_MS, false, { ref: false })])) ? path : '')),
  )
  return answers.filter(Boolean)
}

function progressOf(docId: string, onProgress: CloudOpenOptions['onProgress']): TellProgress {
  return (received, total) => onProgress?.({ docId, received, total })
}
