// The firm's library of precedents, the gallery of templates, and what else the assistant's tools ask for.

import { demand, refuse, type Routes } from './routes'

const CLAUSES = [
  { id: 1, title: 'Cláusula penal', text: 'O incumprimento confere à parte não faltosa o direito a uma pena de 10% do preço.' },
  { id: 2, title: 'Limitation of liability', text: 'Neither party is liable for loss of profit.' },
]

export const LIBRARY_ROUTES: Routes = {
  'POST /api/office/library/search': ({ body, user }, firm) => {
    const { query, onlyMine, limit, clauses } = body as Record<string, unknown>
    demand(typeof query === 'string' && query.trim().length >= 3 && query.length <= 300, 'query')
    demand(typeof onlyMine === 'boolean' && clauses === true && Number(limit) >= 1 && Number(limit) <= 20, 'fields')
    const isFound = (text: string): boolean => text.toLowerCase().includes(query.trim().toLowerCase())
    return {
      hits: firm.documents
        .filter(({ ownerId, name, text }) => (!onlyMine || ownerId === user.id) && (isFound(name) || isFound(text.text)))
        .slice(0, Number(limit))
        .map(({ uuid, name, text }) => ({ documentUuid: uuid, name, snippet: text.text.slice(0, 200) })),
      clauses: CLAUSES.filter(({ title, text }) => isFound(title) || isFound(text)),
    }
  },

  'GET /api/office/templates': () => ({
    templates: [
      { id: 1, name: 'Contrato de prestação de serviços', category: 'contract' },
      { id: 2, name: 'Procuração forense', category: 'authority' },
    ],
  }),

  'GET /api/office/projects/:uuid/chat-digest': ({ params, user }, firm) => {
    const project = firm.projectsOf(user).find(({ uuid }) => uuid === params.uuid)
    return project ? { chats: project.chats } : refuse(404, 'not_found')
  },

  'POST /api/office/tools/scrape': ({ body }) => {
    const url = String((body as { url: unknown }).url)
    if (!/^https?:\/\/[^/]+\.[a-z]+(\/|$)/.test(url)) refuse(400, 'bad_url')
    return { title: 'Diário da República', content: `O texto de ${url}.` }
  },
}
