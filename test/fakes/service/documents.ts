// Documents and their versions: listed, downloaded, sent, deleted.

import { ZipArchive } from '../../../main/files/zip'
import type { Firm, ServiceDocument, ServiceUser } from './firm'
import { FileAnswer, demand, refuse, type Call, type Routes } from './routes'

/**
 * Answers document requests out of the lists a Firm holds: a handler finds its document through
 * documentOf, checks the rights that go beyond that, and returns a plain object or file bytes.
 * Uploads go through sentFile and then to addDocument or addVersion. The text is extracted in full
 * at upload, but its status only moves on by calls of readOn, as the document list makes them.
 */
const MAX_BYTES = 50 * 1024 * 1024

export const DOCUMENT_ROUTES: Routes = {
  'GET /api/user/documents': ({ user, query }, firm) => {
    // A missing page or limit becomes 0 through Number(null), and text that is no number becomes
    // NaN; both fail the range check below.
    const [page, limit, search] = [Number(query.get('page')), Number(query.get('limit')), query.get('search') ?? '']
    demand(page >= 1 && limit >= 1 && limit <= 100 && search.length <= 200, 'page, limit or search')
    firm.documents.forEach(readOn)
    const own = firm.documents
      .filter(({ ownerId, name }) => ownerId === user.id && name.toLowerCase().includes(search.toLowerCase()))
      .toSorted((a, b) => b.updatedAt.localeCompare(a.updatedAt))
    // With 45 documents and a limit of 20, page 2 is slice(20, 40) and has a next page as 45 > 40;
    // page 3 holds five and has none.
    return {
      documents: own.slice((page - 1) * limit, page * limit).map(document => ({
        id: document.id,
        documentUuid: document.uuid,
        originalName: document.name,
        fileSize: currentOf(document).bytes.length,
        status: textStatus(document).status,
        createdAt: document.createdAt,
        updatedAt: document.updatedAt,
      })),
      totalCount: own.length,
      currentPage: page,
      hasNextPage: own.length > page * limit,
    }
  },

  'GET /api/documents/:id': (call, firm) => {
    const { uuid, id, name, ownerId } = documentOf(call, firm)
    // Stricter than documentOf: a colleague in a common project gets 403 here, a stranger has
    // already got 404.
    if (ownerId !== call.user.id) refuse(403, 'not_owner')
    return { id, documentUuid: uuid, originalName: name }
  },

  'GET /api/documents/:id/file/url': (call, firm) => {
    const document = documentOf(call, firm)
    const { id, versionNumber } = currentOf(document)
    // The link carries the version's id, so it still leads to these bytes after a newer version is
    // added.
    return {
      download_url: `/api/documents/${document.uuid}/versions/${id}/file`,
      version_id: id,
      version_number: versionNumber,
      documentUuid: document.uuid,
      documentId: document.id,
    }
  },

  'GET /api/documents/:id/versions/:version/file': (call, firm) => {
    const version = documentOf(call, firm).versions.find(({ id }) => `${id}` === call.params.version)
    return version ? new FileAnswer(version.bytes) : refuse(404, 'not_found')
  },

  'POST /api/documents/:id/versions': async (call, firm) => {
    const document = documentOf(call, firm)
    const { bytes } = await sentFile(call, ['file'])
    addVersion(firm, document, bytes)
    const { id, versionNumber } = currentOf(document)
    return { version: { id, versionNumber } }
  },

  'POST /api/office/documents': async (call, firm) => {
    const form = call.body as FormData
    // Only a form with projectUuid may bring folderId and role: without it sentFile accepts
    // nothing but the file. That is why project! holds in the folder check.
    const isForProject = form instanceof FormData && form.has('projectUuid')
    const { name, bytes } = await sentFile(call, isForProject ? ['file', 'projectUuid', 'folderId', 'role'] : ['file'])
    const projectUuid = isForProject ? (form.get('projectUuid') as string) : null
    const project = projectUuid === null ? undefined : firm.projectsOf(call.user).find(({ uuid }) => uuid === projectUuid)
    if (projectUuid !== null && !project) refuse(404, 'project_not_found')
    const role = form.get('role') ?? 'subject'
    demand(role === 'subject' || role === 'template', 'role')
    const folderId = form.has('folderId') ? Number(form.get('folderId')) : null
    demand(folderId === null || project!.folders.some(({ id }) => id === folderId), 'folderId')

    // Bytes are compared with older versions too, but folder and role are not. A match costs no
    // quota, so it is answered even when documentsLeft is 0.
    const same = firm.documents.find(
      document =>
        document.ownerId === call.user.id &&
        document.projectUuid === projectUuid &&
        document.name === name &&
        document.versions.some(version => Buffer.compare(version.bytes, bytes) === 0),
    )
    if (!same && firm.documentsLeft <= 0) refuse(429, 'quota_exceeded')
    // Counted down before the await, so that two overlapping uploads cannot both take the last
    // place.
    if (!same) firm.documentsLeft--
    const document = same ?? (await addDocument(firm, call.user, { name, bytes, projectUuid, folderId, role }))
    return { id: document.id, documentUuid: document.uuid, reused: Boolean(same), ...textStatus(document) }
  },

  'DELETE /api/documents/:id': (call, firm) => {
    const document = documentOf(call, firm)
    if (document.ownerId !== call.user.id) refuse(403, 'not_owner')
    firm.documents.splice(firm.documents.indexOf(document), 1)
  },
}

/** By either of its ids. Colleagues see what lies in a common project. */
export function documentOf({ params, user }: Call, firm: Firm): ServiceDocument {
  const document = firm.documents.find(({ uuid, id }) => uuid === params.id || `${id}` === params.id)
  const isShared = firm.projectsOf(user).some(({ uuid }) => uuid === document?.projectUuid)
  // An unknown document and one that the user may not see give the same 404.
  return document && (document.ownerId === user.id || isShared) ? document : refuse(404, 'not_found')
}

export interface NewDocument {
  name: string
  bytes: Uint8Array
  projectUuid?: string | null
  folderId?: number | null
  role?: ServiceDocument['role']
}

/**
 * The given fields come after the defaults and before ids, owner and dates, so they replace the
 * former and never the latter. An explicit undefined would also replace a default.
 */
export async function addDocument(firm: Firm, owner: ServiceUser, given: NewDocument): Promise<ServiceDocument> {
  const now = firm.now()
  const document: ServiceDocument = {
    projectUuid: null,
    folderId: null,
    role: 'subject',
    ...given,
    uuid: firm.newUuid(),
    id: firm.newId(),
    ownerId: owner.id,
    versions: [],
    createdAt: now,
    updatedAt: now,
    text: {
      status: 'PROCESSING',
      turnsLeft: firm.slowness,
      text: await textOfFile(given.name, given.bytes),
      pageCount: 1,
      processingMethod: 'text',
      errorMessage: null,
    },
  }
  // The version is added before the document joins the list, because currentOf relies on at least
  // one being there.
  addVersion(firm, document, given.bytes)
  firm.documents.push(document)
  return document
}

/**
 * The number is taken before the push, so the first version is 1. The text stays that of the first
 * upload.
 */
export function addVersion(firm: Firm, document: ServiceDocument, bytes: Uint8Array): void {
  document.versions.push({ id: firm.newId(), versionNumber: document.versions.length + 1, bytes })
  document.updatedAt = firm.now()
}

/** Each look at it brings the reading one further. */
export function readOn({ text }: ServiceDocument): void {
  // With turnsLeft at 2, two looks count down to 0 and the third ends the reading; at 0 the first
  // look does.
  if (text.status === 'PROCESSING' && text.turnsLeft-- <= 0) text.status = text.errorMessage ? 'FAILED' : 'COMPLETED'
}

export function textStatus({ text: { status, text, pageCount, processingMethod, errorMessage } }: ServiceDocument) {
  return { status, chars: status === 'COMPLETED' ? text.length : 0, pageCount, processingMethod, errorMessage }
}

function currentOf(document: ServiceDocument) {
  return document.versions.at(-1)!
}

/** The form has to hold its fields in this order, as the service reads them while the file comes. */
async function sentFile({ body }: Call, fields: readonly string[]): Promise<{ name: string; bytes: Uint8Array }> {
  demand(body instanceof FormData, 'no form')
  const given = [...body.keys()]
  // Fields after the file may be left out but not swapped, repeated or invented:
  // "file,projectUuid,role" passes, "file,role,projectUuid" does not.
  demand(given[0] === 'file' && given.join() === fields.filter(field => given.includes(field)).join(), `fields: ${given.join()}`)
  const file = body.get('file')
  demand(file instanceof File && file.type === 'application/octet-stream' && file.name.includes('.'), 'file')
  if (file.size > MAX_BYTES) refuse(413, 'too_large')
  return { name: file.name, bytes: new Uint8Array(await file.arrayBuffer()) }
}

/** Tests send plain text under any name. */
async function textOfFile(name: string, bytes: Uint8Array): Promise<string> {
  // Both the name and the leading PK of a zip are needed; plain text named .docx is read as UTF-8.
  if (!/\.docx$/i.test(name) || !Buffer.from(bytes).toString('latin1').startsWith('PK')) return Buffer.from(bytes).toString('utf8')
  const body = await ZipArchive.open(bytes).text('word/document.xml')
  // Paragraph ends become line breaks first; once the tags are stripped, nothing would mark them.
  return (body ?? '').replace(/<\/w:p>/g, '\n').replace(/<[^>]*>/g, '')
}
