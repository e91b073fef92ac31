// Documents that the service drafts. A task runs there, and is followed until it has ended or asks the user something.

import { errorText, recordOf, textOf, type JsonRecord } from '../../../common'
import { documentId, documentIdOf } from '../../../common/service-input'
import { jsonRequest, type KestroClient } from '../client'
import { KestroHttpError, KestroNotSignedInError, KestroTimeoutError } from '../errors'
import { follow, type Wait } from '../follow'
import type { DraftingOutcome, DraftingProgress, DraftingStartInput } from '../records/drafting'

const TASKS = '/api/office/drafting/tasks'
const POLL_INTERVAL_MS = 2500
/**
 * With pauses of 2500 ms this allows about 1080 looks.
 */
const WAIT_CEILING_MS = 45 * 60 * 1000
/**
 * A stage that is neither here nor a case in `outcomeOf` ends the draft as failed, so a new stage
 * of the service has to be added.
 */
const WAITING_STAGES = ['pending', 'skeleton', 'planning', 'writing', 'verifying', 'assembling']

/**
 * Failures of the service come back as an outcome and are not thrown. Until a task id is known
 * they carry the id that was to be continued, if there is one.
 */
export async function startDrafting(
  client: KestroClient,
  input: DraftingStartInput,
  tell: (progress: DraftingProgress) => void,
  cancelled?: AbortSignal,
  wait?: Wait,
): Promise<DraftingOutcome> {
  let taskId: number
  try {
    const request = { ...input, templateDocumentId: documentId(input.templateDocumentId) }
    const { task } = recordOf(await client.kestroJson(TASKS, jsonRequest('POST', request)))
    taskId = Number(recordOf(task).id)
    // Written this way round because a missing id becomes NaN, for which `taskId <= 0` would be
    // false as well.
    if (!(taskId > 0)) return failed(input.continueTaskId, 'the service began no task')
  } catch (error) {
    return failed(input.continueTaskId, describeError(error))
  }

  // Only asks the service to stop. Following goes on until a look reads an end, so a draft that
  // completes first is still reported as completed.
  const cancel = () => void cancelDrafting(client, taskId)
  // A listener added after the abort would never be called, and the user may cancel while the
  // start is still on its way.
  if (cancelled?.aborted) cancel()
  else cancelled?.addEventListener('abort', cancel)
  const look = async (): Promise<DraftingOutcome | undefined> => {
    const { task } = recordOf(await client.kestroJson(`${TASKS}/${taskId}`))
    if (!task) return failed(taskId, 'the task is gone')
    // Told before the outcome is judged, so the last stage is reported too.
    tell(progressOf(recordOf(task)))
    return outcomeOf(taskId, recordOf(task))
  }
  try {
    const outcome = await follow({ look, pauseMs: POLL_INTERVAL_MS, longestMs: WAIT_CEILING_MS }, wait)
    // No outcome means that the time ran out while the task was in a waiting stage. The task
    // itself is not cancelled.
    return outcome ?? failed(taskId, 'the task took too long; it may still finish on the server')
  } catch (error) {
    return failed(taskId, `could not read the task: ${describeError(error)}`)
  }
}

/** The task then ends as "cancelled". False when it could not be reached, or has ended. */
export async function cancelDrafting(client: KestroClient, taskId: number): Promise<boolean> {
  try {
    return recordOf(await client.kestroJson(`${TASKS}/${taskId}/cancel`, { method: 'POST' })).cancelled === true
  } catch (error) {
    console.warn('[kestro] a draft could not be cancelled:', error)
    return false
  }
}

/** For the assistant, which tells the user in its own words. */
function describeError(error: unknown): string {
  if (error instanceof KestroNotSignedInError) return 'signed-out'
  if (error instanceof KestroTimeoutError) return 'timeout'
  if (!(error instanceof KestroHttpError)) return error instanceof Error ? errorText(error) : 'unknown error'
  const { status, code } = error
  if (status === 403 && code === 'insufficient_scope') return 'reauthorize'
  // A 404 with the code "gone" reads "http 404 (gone)", a 502 without one "http 502".
  return `http ${status}${code ? ` (${code})` : ''}`
}

function progressOf(task: JsonRecord): DraftingProgress {
  // Picks the fields by name, so result, questions and error do not travel with the progress.
  // Their types are taken on trust.
  const { id, stage, sectionsDone, sectionsTotal, currentHeading, sectionHeadings, documentKind, updatedAt } = task
  const progress = { taskId: id, stage, sectionsDone, sectionsTotal, currentHeading, sectionHeadings, documentKind, updatedAt }
  return progress as DraftingProgress
}

/** Nothing while it runs. */
function outcomeOf(taskId: number, { stage, questions, result, error }: JsonRecord): DraftingOutcome | undefined {
  switch (stage) {
    case 'awaiting_input':
      return { outcome: stage, taskId, questions: Array.isArray(questions) ? questions : [] }
    case 'completed': {
      const docId = documentIdOf(result)
      if (!docId) return failed(taskId, 'the task completed without a document')
      // The id may come under any of three names. They are taken out and it is put back under one:
      // `{ uuid, pages: 3 }` gives `pages: 3` and `documentId`.
      const { documentId: _, documentUuid: __, uuid: ___, ...told } = recordOf(result)
      return { outcome: stage, taskId, ...told, documentId: docId }
    }
    case 'failed':
      return failed(taskId, textOf(error) || 'the pipeline failed')
    case 'cancelled':
      return { outcome: stage, taskId }
    default:
      // Undefined keeps the following going. An unknown stage ends it at once, instead of being
      // polled for 45 minutes.
      return WAITING_STAGES.includes(stage as string) ? undefined : failed(taskId, `unknown task stage "${String(stage)}"`)
  }
}

function failed(taskId: number | null, error: string): DraftingOutcome {
  return { outcome: 'failed', taskId, error }
}
