// Drafts that the service writes, stage by stage: each question about a task brings it one further.

import { addDocument } from './documents'
import type { DraftingTask, Firm, ServiceUser } from './firm'
import { demand, refuse, type Call, type Routes } from './routes'
import { wordDocument } from './word-document'

/**
 * Plays a drafting job as a queue of stages: creating a task takes the first, and each GET of it
 * lets advance shift the next, so eight of them lead from pending to completed. On completion a
 * Word file is stored through addDocument and its ids are put into the task's result. A task in
 * awaiting_input stands still until a POST names it in continueTaskId, and cancelling empties the
 * queue.
 */
const STAGES = ['pending', 'skeleton', 'planning', 'writing', 'writing', 'writing', 'verifying', 'assembling', 'completed']
/**
 * One heading for each 'writing' in STAGES, as every step out of that stage counts one section
 * done; keep the two in number.
 */
const HEADINGS = ['As partes', 'Objeto', 'Vigência e denúncia']

export const DRAFTING_ROUTES: Routes = {
  'POST /api/office/drafting/tasks': ({ body, user }, firm) => {
    const { instructions, continueTaskId, projectUuid, enrichment, ...others } = body as Record<string, unknown>
    demand(typeof instructions === 'string' && instructions.length > 0 && instructions.length <= 60_000, 'instructions')
    // Both remaining keys have to be sent, whatever their values, and no further key is accepted.
    demand(Object.keys(others).toSorted().join() === 'libraryTemplateId,templateDocumentId', 'fields')
    demand(['off', 'rag', 'full'].includes(enrichment as string), 'enrichment')
    if (projectUuid && !firm.projectsOf(user).some(({ uuid }) => uuid === projectUuid)) refuse(404, 'project_not_found')
    const known = firm.drafts.find(({ id, ownerId }) => id === continueTaskId && ownerId === user.id)
    // A new task needs an explicit null here; a left-out id is refused like an unknown one.
    if (continueTaskId !== null && known?.stage !== 'awaiting_input') refuse(404, 'task_not_found')
    // The queue was not touched when the question was asked, so from planning the next step is
    // writing, unless the added instructions end with a question mark again.
    if (known) return { task: Object.assign(known, { stage: 'planning', instructions: `${known.instructions}\n${instructions}` }) }
    // The slice gives each task its own queue, since advance shifts entries out of it.
    const task: DraftingTask = {
      id: firm.newId(),
      ownerId: user.id,
      stage: STAGES[0]!,
      stagesLeft: STAGES.slice(1),
      instructions,
      projectUuid: projectUuid as string | null,
      sectionsDone: 0,
      sectionHeadings: HEADINGS,
    }
    firm.drafts.push(task)
    return { task }
  },

  'GET /api/office/drafting/tasks/:id': async (call, firm) => {
    const task = taskOf(call, firm)
    await advance(task, firm, call.user)
    return {
      task: {
        ...task,
        sectionsTotal: HEADINGS.length,
        currentHeading: HEADINGS[task.sectionsDone] ?? null,
        documentKind: 'contract',
        updatedAt: firm.now(),
      },
    }
  },

  'POST /api/office/drafting/tasks/:id/cancel': (call, firm) => {
    const task = taskOf(call, firm)
    // Completed and cancelled tasks both have an empty queue, so neither can be cancelled.
    if (task.stagesLeft.length === 0) return { cancelled: false }
    task.stagesLeft = []
    task.stage = 'cancelled'
    return { cancelled: true }
  },

  'GET /api/office/library/structure-templates': () => ({
    templates: [
      { id: 1, name: 'Contrato de arrendamento', sections: HEADINGS },
      { id: 2, name: 'Power of attorney', sections: ['Grantor', 'Powers', 'Duration'] },
    ],
  }),
}

function taskOf({ params, user }: Call, firm: Firm): DraftingTask {
  return firm.drafts.find(({ id, ownerId }) => `${id}` === params.id && ownerId === user.id) ?? refuse(404, 'task_not_found')
}

/** Instructions that end with a question mark are unclear, so the service asks back. */
async function advance(task: DraftingTask, firm: Firm, owner: ServiceUser): Promise<void> {
  if (task.stage === 'awaiting_input' || task.stagesLeft.length === 0) return
  if (task.stage === 'planning' && task.instructions.trimEnd().endsWith('?')) {
    task.questions = [{ id: 'parties', text: 'Quem são as partes?' }]
    task.stage = 'awaiting_input'
    return
  }
  if (task.stage === 'writing') task.sectionsDone++
  task.stage = task.stagesLeft.shift()!
  if (task.stage !== 'completed') return
  const bytes = await wordDocument(`# Minuta\n${task.instructions}\n${HEADINGS.map(heading => `# ${heading}`).join('\n')}`)
  // This does not lower documentsLeft, which only the upload route counts.
  const { uuid, id, name } = await addDocument(firm, owner, { name: 'Minuta.docx', bytes, projectUuid: task.projectUuid })
  task.result = { documentId: id, documentUuid: uuid, name }
}
