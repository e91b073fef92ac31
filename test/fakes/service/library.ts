// The firm's library of precedents, the gallery of templates, and what else the assistant's tools ask for.

import { demand, refuse, type Routes } from './routes'

/**
 * Shared by the first precedent and both clauses, so that a clause found in a search leads back to
 * a document of the same library.
 */
const PRECEDENT = '7d3c0a52-1f4e-4b8a-9c61-0e5b2f8a7d10'

const PRECEDENTS = [
  {
    documentId: PRECEDENT,
    title: 'Acórdão de 14 de março de 2023, proc. 2210/21.4T8LSB.L1.S1',
    description: 'Redução equitativa da cláusula penal em contrato de fornecimento.',
    snippet:
      'A cláusula penal manifestamente excessiva pode ser reduzida pelo tribunal, ainda que as partes a tenham querido afastar da redução.',
    courtInstance: 'Supremo Tribunal de Justiça',
    caseResult: 'revista parcialmente procedente',
    matchType: 'hybrid',
    score: 0.912,
  },
  {
    documentId: '52b7e9f4-6c0d-4f3e-8a27-91d4c3b6e8f2',
    title: 'Acórdão de 9 de novembro de 2021, proc. 871/20.0T8PRT.P1',
    description: 'Cumulação da penalidade com a indemnização pelo dano excedente.',
    snippet: 'Sem acordo nesse sentido, o credor não pode exigir indemnização que exceda o valor da cláusula penal.',
    courtInstance: 'Tribunal da Relação do Porto',
    caseResult: 'apelação improcedente',
    matchType: 'vector',
    score: 0.787,
  },
]

/**
 * These are searched apart from the precedents: a query can hit a clause without hitting the
 * precedent that the clause belongs to.
 */
const CLAUSES = [
  {
    id: 'c1',
    documentId: PRECEDENT,
    clauseType: 'Cláusula penal',
    content: 'O incumprimento confere à parte não faltosa o direito a uma pena de 10% do preço.',
    similarity: 0.934,
  },
  {
    id: 'c2',
    documentId: PRECEDENT,
    clauseType: 'Limitation of liability',
    content: 'Neither party is liable for loss of profit.',
    similarity: 0.701,
  },
]

export const LIBRARY_ROUTES: Routes = {
  'POST /api/office/library/search': ({ body, user }, firm) => {
    const { query, onlyMine, limit, clauses } = body as Record<string, unknown>
    // The lower bound counts the trimmed query and the upper one the query as sent: two letters
    // padded with spaces are refused, and so are 301 characters of which some are spaces.
    demand(typeof query === 'string' && query.trim().length >= 3 && query.length <= 300, 'query')
    // The caller must ask for clauses explicitly; false or a missing field is refused like a limit
    // outside 1 to 20.
    demand(typeof onlyMine === 'boolean' && clauses === true && Number(limit) >= 1 && Number(limit) <= 20, 'fields')
    const isFound = (text: string): boolean => text.toLowerCase().includes(query.trim().toLowerCase())
    // Without onlyMine the documents of all owners are searched, not just those in projects of the
    // user. A hit in the name alone still shows the first 200 characters of the text.
    const own = firm.documents
      .filter(({ ownerId, name, text }) => (!onlyMine || ownerId === user.id) && (isFound(name) || isFound(text.text)))
      .map(({ uuid, name, text }) => ({ documentId: uuid, title: name, snippet: text.text.slice(0, 200), matchType: 'text', score: 0.5 }))
    // Titles are not searched here, so the number of a case finds nothing unless the description
    // or the snippet holds it too.
    const published = onlyMine ? [] : PRECEDENTS.filter(({ description, snippet }) => isFound(description) || isFound(snippet))
    // Published hits come first, so a small limit cuts the firm's own documents first: with two
    // precedents, three documents and a limit of 3, one document remains. The limit does not touch
    // the clauses.
    return {
      hits: [...published, ...own].slice(0, Number(limit)),
      clauses: CLAUSES.filter(({ clauseType, content }) => isFound(clauseType) || isFound(content)),
    }
  },

  'GET /api/office/templates': () => ({
    templates: [
      { id: 1, name: 'Contrato de prestação de serviços', category: 'contract' },
      { id: 2, name: 'Procuração forense', category: 'authority' },
    ],
  }),

  'GET /api/office/projects/:uuid/chat-digest': ({ params, user }, firm) => {
    // A project of others gets the same 404 as one that does not exist.
    const project = firm.projectsOf(user).find(({ uuid }) => uuid === params.uuid)
    return project ? { chats: project.chats } : refuse(404, 'not_found')
  },

  'POST /api/office/tools/scrape': ({ body }) => {
    const url = String((body as { url: unknown }).url)
    // The host has to end in a dot and lowercase letters, followed by a slash or the end. A bare
    // machine name or a host with a port is therefore refused.
    if (!/^https?:\/\/[^/]+\.[a-z]+(\/|$)/.test(url)) refuse(400, 'bad_url')
    return { title: 'Diário da República', content: `O texto de ${url}.` }
  },
}
