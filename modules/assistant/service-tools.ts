// What the legal service does for the model: the matter that the document belongs to, the firm's precedents and playbooks, companies, drafts
// and public web pages.

import type { AssistantApi } from '../../bridge'
import { textOf } from '../../common'
import type { PlaybookReviewTask } from '../../main/service/records/playbooks'
import type { Texts } from '../../page/strings'
import type { AssistantDocument, AssistantTool, ReviewedContract } from './document-tools'
import { interestTool, knownRates } from './interest-tool'
import type { AssistantKey } from './strings'

/**
 * Builds the tools that reach the legal service through the bridge. Those about the matter first
 * ask which one the tab belongs to, and many pass the reply through `told`, which gives its value
 * as JSON or throws a refusal in words for the model. Slow work comes in two kinds: a review is
 * looked after in a loop, while company checks and drafts carry a token by which they are
 * cancelled. At the end every tool gets the same label and a `run` that races its work against the
 * stopping of the answer.
 */
export interface ServiceToolOptions {
  api: AssistantApi
  document: AssistantDocument
  t: Texts<AssistantKey>
}

/** The most of a document of the matter that is read at once. */
const TEXT_CHARS = 40_000
/**
 * 300 looks with 2 seconds before each make ten minutes of waiting, besides the time that the
 * replies take. After that the last known state is returned, even if it is still "running".
 */
const REVIEW_LOOK_MS = 2_000
const REVIEW_LOOKS = 300
/** In a row: the review goes on at the service while the connection is weak. */
const FAILED_LOOKS = 3

export function serviceTools({ api, document, t }: ServiceToolOptions): AssistantTool[] {
  const label = t('askingService')
  // Asked anew in each call and not when the tools are built. Without a matter it throws, so the
  // service is not asked at all.
  const project = async (): Promise<string> => {
    const uuid = await api.tabProject()
    if (!uuid) throw new Error('The document belongs to no matter of the service')
    return uuid
  }
  const tools: Omit<AssistantTool, 'label'>[] = [
    {
      name: 'read_matter',
      description: 'Tells of the matter that the open document belongs to: its goal, its parties, and its documents with their ids.',
      inputSchema: { type: 'object', properties: {} },
      run: async () => told(await api.projectContext(await project())),
    },
    {
      name: 'search_matter',
      description: 'Searches the documents of the matter that the open document belongs to.',
      inputSchema: argumentsOf({ query: TEXT }),
      run: async ({ query }) => told(await api.searchProject(await project(), String(query))),
    },
    {
      name: 'read_matter_document',
      description: 'Reads a document of the matter, from a position on.',
      inputSchema: argumentsOf({ id: { ...TEXT, description: 'As read_matter or search_matter gives it' } }, { from: { type: 'integer' } }),
      // A missing `from` becomes NaN and then 0, which is the beginning.
      run: async ({ id, from }) => told(await api.projectDocumentText(String(id), Number(from) || 0, TEXT_CHARS)),
    },
    {
      name: 'read_matter_chats',
      description: 'Tells what the user has asked about this matter in other conversations, and what he was answered.',
      inputSchema: { type: 'object', properties: {} },
      run: async () => told(await api.projectChats(await project())),
    },
    {
      name: 'add_to_matter',
      description: 'Puts the open document, as it was saved last, into the matter that it belongs to. The user is asked first.',
      inputSchema: { type: 'object', properties: {} },
      run: async () => {
        // The id is not needed here. The call is there to throw when there is no matter, before
        // the upload begins.
        await project()
        const { status } = await api.uploadToProject(null)
        // These two outcomes are thrown, so that the model does not report success; any other
        // status counts as done.
        if (status === 'conflict') throw new Error('Somebody else has changed it there. The user is asked on the home screen what to do')
        if (status === 'error') throw new Error('It was not put there: the user did not want it, or the document has never been saved')
        return 'The document is in the matter now.'
      },
    },
    {
      name: 'search_precedents',
      description: 'Searches the firm’s library for similar clauses and documents. Link each quotation to the address of its document.',
      inputSchema: argumentsOf({ query: TEXT }),
      run: async ({ query }) => told(await api.searchLibrary({ query: String(query) })),
    },
    {
      name: 'list_playbooks',
      description: 'Lists the playbooks, by whose rules contracts are reviewed.',
      inputSchema: { type: 'object', properties: {} },
      run: async () => told(await api.listPlaybooks()),
    },
    {
      name: 'review_contract',
      description:
        'Has the open document reviewed by the rules of a playbook. Ask the user which one to take unless it is clear. Tell him of the deviations, the gravest first. In a Word document each stands beside its clause, with a button that puts the fix into the text; elsewhere say what to write instead.',
      inputSchema: argumentsOf({ playbook_id: { type: 'integer', description: 'As list_playbooks gives it' } }),
      run: async ({ playbook_id: playbookId }, { stopped }) => {
        // The text is read once, before the review starts. What the user changes while the service
        // works is not in it.
        const request = { playbookId: Number(playbookId), text: await contractText(document), documentName: document.name }
        const reviewed = await review(api, request, stopped)
        // The findings go to the document only when the review has a result and the document can
        // show them. The model gets the result in either case.
        if (reviewed.ok && document.showFindings) await showFindings(api, document.showFindings, request.playbookId, reviewed.value)
        return told(reviewed)
      },
    },
    {
      name: 'draft_playbook',
      description:
        'Makes a playbook from the open contract: its clauses become the rules by which other contracts are reviewed. Use it only when the user asks for one. He is asked first.',
      inputSchema: argumentsOf({ side: { ...TEXT, description: 'For whom the rules are, as the contract calls him, such as "Supplier"' } }),
      run: async ({ side }) => {
        const made = await api.draftPlaybook(await contractText(document), document.name, String(side))
        // `told` throws for a refusal, so what follows can count on a playbook.
        if (!made.ok) return told(made)
        return `"${made.value.title}" has ${made.value.rules.length} rules. It is the user's own, and he can change it under "Playbooks" on the home screen.`
      },
    },
    {
      name: 'check_company',
      description:
        'Looks a company up in the public registers: its status, insolvency, enforcement and who signs for it. It takes some minutes and counts against the user’s checks, so do it only when he asks for it. He is asked first.',
      inputSchema: argumentsOf({ tax_id: TEXT }, { name: TEXT, is_entrepreneur: { type: 'boolean' } }),
      run: async ({ tax_id: taxId, name, is_entrepreneur: isEntrepreneur }, { stopped }) => {
        // Optional details are left out altogether unless they have the right type; `kind` is set
        // only for a literal true.
        const company = {
          taxId: String(taxId),
          ...(typeof name === 'string' && { name }),
          ...(isEntrepreneur === true && { kind: 'entrepreneur' }),
        }
        return told(await api.checkRegistrySubject(company, tokenFor(stopped, api.cancelRegistryCheck)))
      },
    },
    {
      name: 'list_forms',
      description: 'Lists the firm’s own forms, whose structure a long document can follow, and the templates that the service has.',
      inputSchema: { type: 'object', properties: {} },
      // These replies do not go through `told`: both lists are put into the JSON as the bridge
      // gives them.
      run: async () => JSON.stringify({ forms: await api.structureTemplates(), gallery: await api.documentTemplates() }),
    },
    {
      name: 'draft_long_document',
      description:
        'Has the service write a long document, such as a claim or a contract, section by section. It takes some minutes, and opens when it is done. Write short texts yourself. For parties of whom only the tax number is known, ask check_company first.',
      inputSchema: argumentsOf(
        { instructions: { ...TEXT, description: 'All that the document must say, with the details of its parties' } },
        {
          form_id: { type: 'integer', description: 'As list_forms gives it, when the document shall follow one of the firm’s forms' },
          task_id: { type: 'integer', description: 'To answer the questions of an earlier call' },
        },
      ),
      run: async ({ instructions, form_id: formId, task_id: taskId }, { stopped, say }) => {
        // Needed before the listener below, which knows its own draft by this token.
        const token = tokenFor(stopped, api.cancelDrafting)
        // Reports of other drafts may arrive here too, so the token is compared. Within this
        // listener `told` is the token of the report and hides the function of that name.
        const endTelling = api.onDraftingProgress(({ token: told, currentHeading: heading, sectionsDone = 0, sectionsTotal: total }) => {
          // With 1 of 3 sections done, the second is being written, so the number is 2. With 3 of
          // 3 done, the minimum keeps it at 3 instead of 4.
          if (told === token && heading && total) say(t('draftingPart', { heading, number: Math.min(sectionsDone + 1, total), total }))
        })
        // A number that is missing, 0 or unreadable becomes null: no form to follow, and no
        // earlier task to go on with.
        const wish = {
          instructions: String(instructions),
          libraryTemplateId: Number(formId) || null,
          continueTaskId: Number(taskId) || null,
        }
        // The listening ends whether the draft succeeds or fails. The outcome goes to the model as
        // it is, and with it the task id that a later call can give as `task_id`.
        return JSON.stringify(await api.startDrafting(wish, token).finally(endTelling))
      },
    },
    {
      name: 'read_web_page',
      description:
        'Reads a public web page that a search has found or the user has named; he is asked about any other address. Never put names or facts of the document into one.',
      inputSchema: argumentsOf({ address: TEXT }),
      run: async ({ address }) => {
        // The reply has an error text of its own instead of a code, so it does not pass through
        // `told`.
        const page = await api.readWebPage(String(address))
        if (!page.ok) throw new Error(page.error)
        return page.truncated ? `${page.text}\n(The page goes on.)` : page.text
      },
    },
    {
      name: 'interest_rates',
      description: 'Gives the reference rates for default interest, by date.',
      inputSchema: { type: 'object', properties: {} },
      run: async () => JSON.stringify(await knownRates(api)),
    },
    interestTool(api),
  ]
  // `run` stands after the spread and so replaces the tool's own. Losing the race does not end the
  // work behind it: that takes the token of `tokenFor`, or the look at `stopped` in `review`. A
  // tool that ignores the signal runs on, and its result is dropped.
  return tools.map(tool => ({ ...tool, label, run: (input, answer) => Promise.race([tool.run(input, answer), endOf(answer.stopped)]) }))
}

/** Rules are for what the parties would sign. */
function contractText({ readText, readAgreed = readText }: AssistantDocument): string | Promise<string> {
  return readAgreed()
}

/** The service may take minutes, and nobody waits for it once the answer is stopped. */
function endOf(stopped: AbortSignal): Promise<never> {
  // Never resolves, so in the race it can only lose to the work or end it with this error.
  return new Promise((_, reject) => stopped.addEventListener('abort', () => reject(new Error('The user has stopped the answer'))))
}

/** Names slow work at the service, which is cancelled when the answer is stopped. */
function tokenFor(stopped: AbortSignal, cancel: (token: string) => Promise<void>): string {
  const token = crypto.randomUUID()
  // Nobody waits for the cancelling, and the tool's own call has been given up by then.
  stopped.addEventListener('abort', () => void cancel(token))
  return token
}

/**
 * Stands below the function that uses it, which works because `serviceTools` is called only after
 * the module has been loaded.
 */
const TEXT = { type: 'string' }

/**
 * Takes whole schemas, not just descriptions. For `check_company` it gives three properties, of
 * which only `tax_id` is required.
 */
function argumentsOf(needed: Record<string, object>, others: Record<string, object> = {}): Record<string, unknown> {
  return { type: 'object', properties: { ...needed, ...others }, required: Object.keys(needed) }
}

/** What went wrong, in words that lead the model on. */
const REFUSALS: Record<string, string> = {
  'signed-out': 'The user is signed out of the service; ask him to sign in',
  reauthorize: 'This device must be authorised again in the account settings; tell the user',
  offline: 'The service does not answer; the connection may be down',
  'not-found': 'There is no such thing at the service',
  'not-ready': 'The service still reads this document; try again in a minute',
  busy: 'Too many requests in a row; wait a minute',
  limit: 'The user’s plan is used up; tell him',
  'too-long': 'The document is too long for a review',
  'not-wanted': 'The user was asked, and does not want it',
  running: 'A review of this document is under way already; wait a minute',
}

function told(result: { ok: true; value: unknown } | { ok: false; code: string }): string {
  // The code "limit" becomes "The user’s plan is used up; tell him"; a code that is not in the
  // table gets the general sentence.
  if (!result.ok) throw new Error(REFUSALS[result.code] ?? 'The service could not do it')
  return JSON.stringify(result.value)
}

async function review(
  api: AssistantApi,
  request: Parameters<AssistantApi['reviewText']>[0],
  stopped: AbortSignal,
): ReturnType<AssistantApi['reviewResult']> {
  // If the service refuses at once, the loop is not entered and the refusal is the result.
  let result = await api.reviewText(request)
  let failures = 0
  // Ends when the looks are used up, the answer is stopped, the result is a refusal, or the status
  // is no longer one of these two.
  for (let look = 0; look < REVIEW_LOOKS && !stopped.aborted && result.ok && ['queued', 'running'].includes(result.value.status); look++) {
    await new Promise(resolve => setTimeout(resolve, REVIEW_LOOK_MS))
    const next = await api.reviewResult(result.value.id)
    // Only "offline" in a row adds up: offline, offline, running gives 1, 2, 0. Any other refusal
    // gives 0 and is taken over below, which ends the loop.
    failures = next.ok || next.code !== 'offline' ? 0 : failures + 1
    // After one or two failed looks the last good result stays, since its id and status keep the
    // loop going. The third failure replaces it and becomes the answer.
    if (failures === 0 || failures === FAILED_LOOKS) result = next
  }
  return result
}

/** The service words its findings as it likes; the rules of the playbook tell the position to hold. */
async function showFindings(
  api: AssistantApi,
  show: (review: ReviewedContract) => void,
  playbookId: number,
  { id: taskId, playbookTitle, findings = [] }: PlaybookReviewTask,
): Promise<void> {
  const playbook = await api.readPlaybook(playbookId)
  // If the playbook cannot be read, the map is empty: no finding passes below, and `show` gets an
  // empty list.
  const rules = new Map(playbook.ok ? playbook.value.rules.map(rule => [rule.id, rule]) : [])
  show({
    playbook: playbookTitle,
    findings: findings.flatMap(({ ruleId, state, verdict, quote, title }) => {
      const rule = rules.get(ruleId)
      // Left out are findings whose rule the playbook does not have, those no longer open, and
      // those that are in order.
      if (!rule || state !== 'open' || verdict === 'ok') return []
      // When nothing but blanks is left, the finding gets no `quote` at all rather than an empty
      // one.
      const words = textOf(quote).trim()
      return {
        id: ruleId,
        title: textOf(title) || rule.title,
        position: rule.position,
        ...(words && { quote: words }),
      }
    }),
    // The task id is kept here, so whoever shows the findings needs only the finding and its new
    // state. The call is not waited for.
    settle: (finding, state) => void api.findingState(taskId, finding.id, state),
  })
}
