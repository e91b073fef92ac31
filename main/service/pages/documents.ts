// Answers the home screen about the documents of the service, its library, and how new documents look.

import { randomUUID } from 'node:crypto'
import { readFile, rm } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import { activeBrand, recordOf } from '../../../common'
import { cloudDocsQuery, documentId, librarySearchInput, wantedVersion } from '../../../common/service-input'
import { ANY_PAGE, answerPages } from '../../../runtime/channel-table'
import { ownTemporaryFolder } from '../../files'
import { KESTRO_DOCS, KESTRO_DOCUMENT_DEFAULTS, KESTRO_SCAN } from '../channels'
import { libraryAddress, searchLibrary } from '../drafting'
import { readDocumentDefaultsSetting, writeDocumentDefaultsSetting } from '../new-documents'
import type { CloudDownloadProgress } from '../records/cloud-documents'
import { asGiven, shaped, taken } from '../shaped'
import { readScanMode, writeScanMode } from '../texts'
import type { ServiceDesk } from './surroundings'

/**
 * Also the answer to an upload when authorizedPath yields no file for what the page named.
 */
const FAILED = { status: 'error', code: 'failed' } as const

/**
 * A path named by a page goes through desk.authorizedPath first, and the work is done on the path
 * that comes back, not on the one given. Without one, nothing is cancelled, sent, compared or
 * kept.
 */
export function answerDocumentRequests(desk: ServiceDesk): void {
  const { runtime, service, shell, client } = desk
  const { documents, settingsPath } = service
  const { channels, dialogs, program } = runtime
  // Goes to the pages at large, not just to the one that asked, so a page has to tell from the
  // progress itself which transfer is meant.
  const onProgress = (progress: CloudDownloadProgress): void => desk.tellPages(KESTRO_DOCS.events.progress, progress)

  answerPages(channels, KESTRO_DOCS, ANY_PAGE, {
    list: taken([cloudDocsQuery], (_, query) => documents.listDocuments(query)),
    listCached: () => documents.listCached(),
    open: shaped(FAILED, [documentId, wantedVersion], (page, id, wanted) =>
      desk.openWhenHere(page, () =>
        documents.openCloudDocument(id, { onProgress, wanted, projectUuid: service.projects.projectHolding(id) }),
      ),
    ),
    cancelDownload: taken([documentId], (_, id) => {
      if (id) documents.cancelTransfer(id)
    }),
    cancelUpload: taken([asGiven], (page, path) => {
      // The same cancelTransfer serves both directions: a download is known by the document's id,
      // an upload by the path of the file. So the path must be the authorized one, under which the
      // uploads below are started.
      const file = desk.authorizedPath(page, path)
      if (file) documents.cancelTransfer(file)
    }),
    downloadCopy: shaped({ saved: false, canceled: false }, [documentId], async (page, id) => {
      // The name comes from the service and may hold a slash. With basename, 'a/b.docx' is
      // suggested as 'b.docx', directly in the downloads folder.
      const startPath = join(program.folders.downloads, basename(await documents.cloudDocumentName(id)))
      const target = await dialogs.save(page.window, { startPath })
      // Closing the dialog is told as canceled, which sets it apart from a failure, where both
      // flags are false.
      if (!target) return { saved: false, canceled: true }
      const result = await documents.downloadCopy(id, target, onProgress)
      // A result other than 'copied' and 'canceled' leaves both flags false, though the chosen
      // path is still given.
      return { saved: result === 'copied', canceled: result === 'canceled', path: target }
    }),
    uploadVersion: taken([asGiven, asGiven], async (page, path, options) => {
      const file = desk.authorizedPath(page, path)
      return file ? documents.uploadVersion(file, { force: recordOf(options).force === true }) : FAILED
    }),
    uploadCopy: taken([asGiven], async (page, path) => {
      const file = desk.authorizedPath(page, path)
      return file ? desk.uploadCopy(file) : FAILED
    }),
    compareWithCurrent: shaped({ opened: false }, [asGiven], async (page, path) => {
      const file = desk.authorizedPath(page, path)
      const meta = file ? documents.cloudMetaFor(file) : null
      // Each step needs the one before: without a file there is no meta, without meta nothing is
      // fetched. The check below thus covers a path that was refused, a file with no cloud record
      // and a download that failed.
      const bytes = meta && (await currentVersion(desk, meta.docId))
      if (!file || !bytes) return { opened: false }
      // The service's version is passed as bytes under a name that tells it from the local file:
      // 'Lease.docx' becomes 'Lease', the service's name in brackets, then '.docx'.
      await shell.openComparison({ name: `${parse(meta.name).name} (${activeBrand().serviceName}).docx`, bytes }, file)
      return { opened: true }
    }),
    keepHere: taken([asGiven], (page, path) => {
      const file = desk.authorizedPath(page, path)
      if (file) documents.keepHere(file)
    }),
    uploadNew: taken([asGiven], async (page, path) => {
      const file = desk.authorizedPath(page, path)
      return file ? desk.uploadNew(file) : FAILED
    }),
    delete: shaped({ deleted: false }, [documentId], async (_, id) => ({ deleted: await documents.deleteCloudDocument(id) })),
    librarySearch: taken([librarySearchInput], (_, input) => searchLibrary(client, input)),
    openLibraryDocument: taken([libraryAddress], (_, address) => {
      if (address) shell.openUrl(address)
    }),
  })

  answerPages(channels, KESTRO_SCAN, ANY_PAGE, {
    get: () => readScanMode(settingsPath),
    set: taken([asGiven], (_, mode) => writeScanMode(settingsPath, mode)),
  })

  answerPages(channels, KESTRO_DOCUMENT_DEFAULTS, ANY_PAGE, {
    get: () => readDocumentDefaultsSetting(settingsPath),
    set: taken([asGiven], (_, defaults) => {
      // The pages get what is read back and not what was given, since unusable fields are dropped
      // on the way: of a good font and a bad size just the font is announced. After a null they
      // are told null. A failed write announces nothing.
      const isStored = writeDocumentDefaultsSetting(settingsPath, defaults)
      if (isStored) desk.tellPages(KESTRO_DOCUMENT_DEFAULTS.events.changed, readDocumentDefaultsSetting(settingsPath))
      return isStored
    }),
  })
}

/** No copy of it stays here: the user has his own. */
async function currentVersion({ runtime, service }: ServiceDesk, docId: string): Promise<Uint8Array | undefined> {
  // The random name keeps two comparisons of the same document apart, so that neither removes the
  // other's file.
  const path = join(ownTemporaryFolder(runtime.program.folders.temporary, 'dovetrail-compared'), `${randomUUID()}.docx`)
  try {
    // The await before readFile matters: without it the finally block would start removing the
    // file while it is still being read.
    return (await service.documents.downloadCopy(docId, path)) === 'copied' ? await readFile(path) : undefined
  } finally {
    // With force, a download that left no file behind does not turn into an error here.
    await rm(path, { force: true })
  }
}
