// Answers the home screen about the user's projects at the service.

import { basename } from 'node:path'
import { textsOf } from '../../../common'
import { KESTRO_INPUT_MAX, documentId, label, projectUuid, wantedVersion } from '../../../common/service-input'
import { ANY_PAGE, answerPages } from '../../../runtime/channel-table'
import type { Page } from '../../../runtime/types'
import { KESTRO_DOCS, KESTRO_PROJECTS, type ProjectDocumentOpening } from '../channels'
import { uploadFolderToProject } from '../documents'
import { isReadableKestroFile } from '../paths'
import type { CloudDownloadProgress, UploadManyItem, WantedVersion } from '../records/cloud-documents'
import { asGiven, numberOf, shaped, taken } from '../shaped'
import type { ServiceDesk } from './surroundings'

export const NOT_FOUND = { ok: false, code: 'not-found' } as const
const FAILED = { status: 'error', code: 'failed' } as const
/**
 * The error codes that the page gets unchanged when a document does not open; any other becomes
 * 'failed'.
 */
const TOLD_CODES = ['signed-out', 'reauthorize', 'offline'] as const

export function answerProjectsRequests(desk: ServiceDesk): void {
  const { projects } = desk.service
  // Holds what can stop the upload that a page has begun, so that `cancelUpload`, which comes as a
  // separate request, can reach it.
  const uploads = new Map<Page, AbortController>()
  answerPages(desk.runtime.channels, KESTRO_PROJECTS, ANY_PAGE, {
    list: () => projects.listProjects(),
    listCached: () => projects.listProjectsCached(),
    context: shaped(NOT_FOUND, [projectUuid], (_, uuid) => projects.projectContext(uuid)),
    search: shaped(NOT_FOUND, [projectUuid, projectQuery], (_, uuid, query) => projects.searchProject(uuid, query)),
    documentText: taken([asGiven, numberOf, numberOf], (_, id, offset, limit) => projects.documentText(id, offset, limit || undefined)),
    openDocument: shaped(FAILED, [projectUuid, documentId, wantedVersion], (page, uuid, id, wanted) =>
      openProjectDocument(desk, page, uuid, id, wanted),
    ),
    newDocument: shaped(undefined, [projectUuid], (_, uuid) => desk.openNewDocInProject(uuid)),
    uploadFolder: taken([projectUuid, textsOf], (page, uuid, paths) => {
      // The controller is in the map before `sendFiles` starts, so a cancel can arrive at any time
      // during the upload. `finally` takes the page out of the map after success and failure
      // alike.
      const stopping = new AbortController()
      uploads.set(page, stopping)
      return sendFiles(desk, page, uuid, paths, stopping.signal).finally(() => uploads.delete(page))
    }),
    // A page without an upload has no entry, and the call then does nothing.
    cancelUpload: page => uploads.get(page)?.abort(),
  })
}

export function projectQuery(value: unknown): string {
  return label(value, KESTRO_INPUT_MAX.projectQuery)
}

async function openProjectDocument(
  desk: ServiceDesk,
  page: Page,
  uuid: string,
  id: string,
  wanted: WantedVersion | undefined,
): Promise<ProjectDocumentOpening> {
  const { documents, projects } = desk.service
  const options = {
    wanted,
    projectUuid: uuid,
    knownName: projects.projectDocumentName(uuid, id),
    // Progress goes to all pages, not just to the one that asked.
    onProgress: (progress: CloudDownloadProgress) => desk.tellPages(KESTRO_DOCS.events.progress, progress),
  }
  // The download is handed over as a function, because `openWhenHere` has to note this request
  // before the download begins.
  const opened = await desk.openWhenHere(page, () => documents.openCloudDocument(id, options))
  // 'offline' stays 'offline'; for a code outside `TOLD_CODES`, `find` gives undefined and the
  // page reads 'failed'.
  if (opened.status === 'error') return { status: 'error', code: TOLD_CODES.find(code => code === opened.code) ?? 'failed' }
  // A fresh object leaves out the local path, which the page does not need to learn. Other
  // outcomes, such as 'canceled', go back as they are.
  return opened.status === 'opened' ? { status: 'opened' } : opened
}

/** One item for each path, in their order; what the page may not send stays here. */
async function sendFiles(
  desk: ServiceDesk,
  page: Page,
  uuid: string | null,
  paths: readonly string[],
  signal: AbortSignal,
): Promise<UploadManyItem[]> {
  const refused = (path: string, code: UploadManyItem['code']): UploadManyItem => ({
    path,
    name: basename(path),
    status: 'failed',
    documentId: null,
    code,
  })
  // Without a valid project nothing is sent, but the page still gets an item for each path.
  if (uuid === null) return paths.map(path => refused(path, 'failed'))
  // Null marks a path that this page may not send. The list keeps the length and order of `paths`,
  // as the merge below goes by index.
  const allowed = paths.map(path => desk.authorizedPath(page, path))
  const sent = await uploadFolderToProject(
    desk.service.documents,
    uuid,
    allowed.filter(path => path !== null),
    progress => desk.tellPages(KESTRO_PROJECTS.events.uploadProgress, progress),
    signal,
  )
  // Merges the answers back by position. With paths a, b, c and b refused, `sent` holds two items:
  // a takes the first, b gets a refusal without calling `next`, and c takes the second. This
  // counts on `uploadFolderToProject` giving one item for each path it got, in the same order.
  const outcomes = sent.values()
  return paths.map((path, index) => {
    // 'not-authorized' tells that the file exists but is not open to this page; a missing file or
    // a folder is 'not-found'.
    if (allowed[index] === null) return refused(path, isReadableKestroFile(path) ? 'not-authorized' : 'not-found')
    // The page knows the file by the path that it gave, which may lead over a link.
    return { ...outcomes.next().value!, path }
  })
}
