// What the playbooks section works with, for one account. It outlives the screen: a changed draft waits there for the user's return, and
// the answer to a save finds it, so that nothing is saved twice.

import type { PlaybookRule } from '../../../common/service-input'
import type {
  Playbook,
  PlaybookResult,
  PlaybookReviewTask,
  PlaybookSourceDiff,
  PlaybookSummary,
} from '../../../main/service/records/playbooks'
import { answerOf } from '../requests'
import { basedOn, blankDraft, draftChanged, draftFrom, draftIssue, type DraftIssue, type PlaybookDraft } from './draft'
import { keepEdit, keptEdit } from './kept-edit'
import { savePlaybook } from './saving'
import { errorKey } from './vocabulary'

const REVIEWS = 20

export interface DeskState {
  /** Nothing while the first answer is awaited, null when the service has given none. */
  items?: readonly PlaybookSummary[] | null
  reviews: readonly PlaybookReviewTask[]
  /** On its way from the list. */
  openingId?: number
  /** What is read, or shown when the draft is given up. */
  playbook?: Playbook
  edit?: Edit
  /** How the playbook differs from its source. */
  comparison?: PlaybookSourceDiff
  /** The version of the source that the playbook has just taken over. */
  caughtUpWith?: number
  issue?: DraftIssue
  isBusy: boolean
}

export interface Edit {
  draft: PlaybookDraft
  /** As the edit began, or as it was last saved. It also tells one edit from the next. */
  baseline: PlaybookDraft
  isSaving: boolean
  /** What was sent without an answer. */
  unanswered: readonly PlaybookDraft[]
}

const LIST = { openingId: undefined, playbook: undefined, edit: undefined, comparison: undefined, caughtUpWith: undefined }

let last: { account: string; desk: PlaybookDesk } | undefined

/** Nothing of one account is left for the next, but signing out keeps a draft for whoever wrote it. */
export function deskOf(account: string): PlaybookDesk {
  if (last?.account !== account) last = { account, desk: new PlaybookDesk(account) }
  return last.desk
}

export class PlaybookDesk {
  /** The screen is drawn once before it enters: then its list is on its way. */
  #state: DeskState = { reviews: [], isBusy: true }
  readonly #account: string
  readonly #listeners = new Set<() => void>()
  /** Raised whenever the user goes somewhere: what he asked for before does not lead him away. */
  #place = 0
  #request = 0
  #reload = 0

  constructor(account: string) {
    this.#account = account
    const kept = keptEdit(account)
    if (kept) this.#state = { ...this.#state, edit: { ...kept, isSaving: false } }
  }

  readonly read = (): DeskState => this.#state
  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /** The screen begins anew. Of what was open before, only a changed draft is left. */
  enter(): void {
    const { edit, playbook } = this.#state
    const isChanged = edit && draftChanged(edit.draft, edit.baseline)
    this.#go({ ...LIST, items: undefined, reviews: [], ...(isChanged && { edit, playbook }) })
    void this.reload()
  }

  /** What cannot be drawn must not be there when the user tries again. */
  leave(): void {
    this.#reload++
    this.#change({ items: undefined, reviews: [], isBusy: true })
  }

  async reload(): Promise<void> {
    const own = ++this.#reload
    if (!this.#state.items) this.#change({ items: undefined })
    const [list, tasks] = await this.#ask(Promise.all([answerOf(kestroPlaybook.list()), answerOf(kestroPlaybook.tasks(REVIEWS))]))
    if (own !== this.#reload) return
    if (list.ok) this.#change({ items: list.value })
    else if (!this.#state.items) this.#change({ items: null })
    if (tasks.ok) this.#change({ reviews: tasks.value })
    this.#tellFailure(list.ok ? tasks : list)
  }

  async open(id: number): Promise<void> {
    const place = this.#go({ openingId: id })
    const answer = await this.#ask(answerOf(kestroPlaybook.get(id)))
    if (place !== this.#place) return
    this.#go(answer.ok ? { ...LIST, playbook: answer.value } : { openingId: undefined })
    this.#tellFailure(answer)
  }

  close(): void {
    this.#go(LIST)
  }

  startNew(): void {
    this.#edit(blankDraft())
  }

  /** What the user may not change becomes a copy of his own. */
  startEditing(playbook: Playbook): void {
    this.#edit(playbook.editable ? draftFrom(playbook) : basedOn(playbook))
  }

  change(changes: Partial<PlaybookDraft>): void {
    const { edit } = this.#state
    if (edit) this.#change({ edit: { ...edit, draft: { ...edit.draft, ...changes } } })
  }

  readonly changeRules = (change: (rules: readonly PlaybookRule[]) => PlaybookRule[]): void => {
    const { edit } = this.#state
    if (edit) this.change({ rules: change(edit.draft.rules) })
  }

  giveUp(): void {
    this.#go({ edit: undefined })
  }

  async save(): Promise<void> {
    const { edit } = this.#state
    if (!edit || edit.isSaving) return
    const { draft, baseline, unanswered } = edit
    const issue = draftIssue(draft)
    if (issue) return this.#change({ issue })
    // Until the answer comes, which may be after the next start of the program.
    this.#change({ edit: { ...edit, isSaving: true, unanswered: [...unanswered.filter(sent => sent !== draft), draft] } })
    const answer = await this.#ask(savePlaybook(draft, unanswered))
    const now = this.#state.edit
    if (now?.baseline === baseline)
      this.#change(
        answer.ok
          ? afterSave(now, draft, answer.value)
          : { edit: { ...now, isSaving: false, ...(answer.code !== 'offline' && { unanswered }) } },
      )
    if (answer.ok) void this.reload()
    else this.#tellFailure(answer)
  }

  async remove(id: number): Promise<void> {
    const place = this.#place
    const answer = await this.#ask(answerOf(kestroPlaybook.remove(id)))
    if (!answer.ok) return this.#tellFailure(answer)
    if (place === this.#place) this.#go(LIST)
    void this.reload()
  }

  async compare({ id }: Playbook): Promise<void> {
    const place = this.#place
    const answer = await this.#ask(answerOf(kestroPlaybook.sourceDiff(id)))
    if (place !== this.#place) return
    if (answer.ok) this.#change({ comparison: answer.value })
    else this.#tellFailure(answer)
  }

  endComparison(): void {
    this.#go({ comparison: undefined })
  }

  /** Without rules, the playbook stays as it is and counts as up to date. */
  async accept({ id }: Playbook, ruleIds: string[]): Promise<void> {
    const place = this.#place
    const answer = await this.#ask(answerOf(kestroPlaybook.acceptSource(id, ruleIds)))
    if (!answer.ok) return this.#tellFailure(answer)
    if (place === this.#place) this.#go({ ...LIST, playbook: answer.value, caughtUpWith: answer.value.source?.version })
    void this.reload()
  }

  #edit(draft: PlaybookDraft): void {
    this.#go({ openingId: undefined, edit: { draft, baseline: draft, isSaving: false, unanswered: [] } })
  }

  /** What was wrong there does not matter here. */
  #go(changes: Partial<DeskState>): number {
    this.#change({ issue: undefined, ...changes })
    return ++this.#place
  }

  /** Until it is answered, or something else is asked, what could disturb it is off. */
  async #ask<Answer>(request: Promise<Answer>): Promise<Answer> {
    const own = ++this.#request
    this.#change({ isBusy: true, issue: undefined })
    const answer = await request
    if (own === this.#request) this.#change({ isBusy: false })
    return answer
  }

  #tellFailure(answer: PlaybookResult<unknown>): void {
    if (!answer.ok) this.#change({ issue: { key: errorKey(answer.code) } })
  }

  #change(changes: Partial<DeskState>): void {
    this.#state = { ...this.#state, ...changes }
    const { edit } = changes
    // An answer may come when somebody else has signed in.
    if ('edit' in changes && last?.desk === this)
      keepEdit(this.#account, edit && draftChanged(edit.draft, edit.baseline) ? edit : undefined)
    for (const listener of this.#listeners) listener()
  }
}

/** What was typed while the rest was saved is a change of the saved playbook. */
function afterSave({ draft }: Edit, sent: PlaybookDraft, playbook: Playbook): Partial<DeskState> {
  if (draft === sent) return { ...LIST, playbook }
  const stored = { id: playbook.id, version: playbook.version, sourcePlaybookId: null }
  return { playbook, edit: { draft: { ...draft, ...stored }, baseline: { ...sent, ...stored }, isSaving: false, unanswered: [] } }
}
