// Projects with their folders and documents, and searches in them.

import type { Firm } from './firm'
import { demand, refuse, type Call, type Routes } from './routes'

/**
 * Characters shown before the start of a hit, and counted from that same start after it.
 */
const AROUND_HIT = 80

export const PROJECT_ROUTES: Routes = {
  'GET /api/projects': ({ user, query }, firm) => {
    // A missing parameter reads as 0 and is refused below; pages count from 1.
    const [page, limit] = [Number(query.get('page')), Number(query.get('limit'))]
    demand(page >= 1 && limit >= 1 && limit <= 100, 'page or limit')
    const all = firm.projectsOf(user)
    // Page 2 with a limit of 20 takes the entries 20 to 39. A page past the end is empty, not an
    // error.
    const projects = all.slice((page - 1) * limit, page * limit).map(project => {
      const owner = firm.users.find(({ id }) => id === project.ownerId)
      return {
        id: firm.projects.indexOf(project) + 1,
        projectUuid: project.uuid,
        name: project.name,
        cmNumber: project.cmNumber,
        filesCount: documentsIn(project.uuid, firm).length,
        chatsCount: project.chats.length,
        updatedAt: project.updatedAt,
        isOwn: project.ownerId === user.id,
        ownerName: owner ? `${owner.firstName} ${owner.lastName}` : null,
      }
    })
    // With 45 projects and a limit of 20, page 2 still has more, since 45 exceeds 40, and page 3
    // has not.
    return { projects, hasMore: all.length > page * limit }
  },

  'GET /api/office/projects/:uuid/context': (call, firm) => {
    const { uuid, name, cmNumber, folders } = projectOf(call, firm)
    const documents = documentsIn(uuid, firm).map(document => ({
      id: document.id,
      documentUuid: document.uuid,
      name: document.name,
      folderId: document.folderId,
      role: document.role,
      updatedAt: document.updatedAt,
    }))
    return { project: { id: 1, uuid, name, cmNumber }, folders, documents, truncated: false }
  },

  'POST /api/office/projects/:uuid/search': (call, firm) => {
    const { query, limit } = call.body as { query: string; limit: number }
    demand(query.length >= 2 && query.length <= 300 && limit >= 1, 'query or limit')
    // The documents of the project are searched whoever owns them; the right to see them comes
    // from the project alone.
    const documents = documentsIn(projectOf(call, firm).uuid, firm)
    const hits = documents.flatMap(({ uuid, id, name, text: { text } }) => {
      const at = text.toLowerCase().indexOf(query.toLowerCase())
      // Each document gives at most one hit, its first. A hit at 30 shows the characters 0 to 109,
      // as the start is held at 0; a negative start would make slice count from the end of the
      // text.
      return at < 0 ? [] : { id, documentUuid: uuid, name, offset: at, snippet: text.slice(Math.max(0, at - AROUND_HIT), at + AROUND_HIT) }
    })
    // The limit cuts the hits only; searched counts all documents of the project, those without a
    // hit too.
    return { hits: hits.slice(0, limit), searched: documents.length }
  },
}

/**
 * The user must own the project or be a member, otherwise it is answered as if it did not exist.
 */
function projectOf({ user, params }: Call, firm: Firm) {
  return firm.projectsOf(user).find(({ uuid }) => uuid === params.uuid) ?? refuse(404, 'not_found')
}

function documentsIn(projectUuid: string, firm: Firm) {
  return firm.documents.filter(document => document.projectUuid === projectUuid)
}
