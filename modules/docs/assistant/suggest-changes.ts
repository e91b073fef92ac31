// Changes of the assistant: each becomes a tracked change, on which the user decides by itself.

import type { Fragment, Node } from 'prosemirror-model'
import type { AssistantTool } from '../../assistant'
import { followPlaces } from '../editing/moved-places'
import { documentText } from '../model/live-text'
import { rewrittenReference, type ChangedReference } from './changed-references'
import { wrongTypedNumber } from './clause-paths'
import { NotFound } from './find-words'
import { makeChange, type Additions, type EditedDocument, type Signature, type WantedChange } from './make-change'
import { quoted, type Outcome } from './outcomes'
import { asItIs, type ToldDocument } from './told-text'
import { misledReferences } from './typed-references'
import type { Renamed } from './wanted-words'

/**
 * The longest stretch, in milliseconds, for which the loop in `run` works before it lets others
 * have a turn. It is looked at between two changes, so a single slow one can take longer.
 */
const MOST_HELD_MS = 50

/**
 * What the model reads about the tool. The rules given here have to agree with what `run` and
 * `makeChange` accept, since a model knows no others and words its changes by them.
 */
const DESCRIPTION =
  'Changes the open Word document by tracked changes, which the user accepts or rejects one by one. Use it whenever the user wants wording ' +
  'changed, added or removed in the document. Each change names words of one paragraph as they stand there ("old", without the number of the ' +
  'clause) and what they become ("new", empty to remove them), or the paragraphs that follow theirs ("add_after"). ' +
  'Give whole sentences or clauses as "old" where you like, also several paragraphs, each in a line: only the words that differ are marked. ' +
  'Empty cells of a table are filled by giving its whole row as it was told, "| Name |  |", and as it shall be, "| Name | Ana Reis |"; ' +
  'such a row in "add_after" is a new one, other texts there follow the table, and an empty "new" removes rows. ' +
  'Where several rows say the same, give the lines above it too. ' +
  'An added paragraph looks like the one before it, so a paragraph after clause 5.2 becomes 5.3. For a new clause 6 add its heading "like" ' +
  'the heading of another clause, and its text "like" the text of one. The answer tells which numbers they got. ' +
  'Words become bold, italic or underlined by "look", and get notes by "footnote" and comments by "comment". Nothing else of the look can be changed, such as sizes: say so. ' +
  'An empty "old" stands for the cursor: an empty line, or a document without words. A whole letter or contract in such a document, and a new ' +
  'table in any, is given as "html".'

/**
 * Only "old" is required. Whether the rest makes sense together is found out when the change is
 * tried, and then told in its line of the answer.
 */
const INPUT: AssistantTool['inputSchema'] = {
  type: 'object',
  properties: {
    changes: {
      type: 'array',
      items: {
        type: 'object',
        properties: {
          old: { type: 'string' },
          new: { type: 'string' },
          add_after: {
            type: 'array',
            items: {
              type: 'object',
              properties: {
                text: { type: 'string', description: 'Without a number, where the document numbers its clauses by itself' },
                like: { type: 'string', description: 'Words of a paragraph whose look and numbering it takes' },
              },
              required: ['text'],
            },
          },
          html: {
            type: 'string',
            description:
              'Headings, paragraphs, lists, tables, bold: they follow the paragraph of "old", or stand at the cursor. With an empty "new" they take the place of several paragraphs, such as a list that becomes a table',
          },
          look: {
            type: 'object',
            description: 'How the words of "old" shall look, which then stay as they are: leave "new" out',
            properties: { bold: { type: 'boolean' }, italic: { type: 'boolean' }, underline: { type: 'boolean' } },
          },
          footnote: { type: 'string', description: 'The text of a new footnote, whose number stands behind the words of "old"' },
          comment: { type: 'string', description: 'A new comment on the words of "old", as when the user wants a draft commented' },
          clause: { type: 'string', description: 'Its number, such as "4.2", where the words stand in several' },
          everywhere: {
            type: 'boolean',
            description: 'Changes "old" wherever it stands, such as the name of a party. Capitals count: give each form of a name',
          },
        },
        required: ['old'],
      },
    },
  },
  required: ['changes'],
}

/**
 * What the tool needs from its surroundings beyond the signature that goes into each change.
 */
interface Suggesting extends Signature {
  label: string
  readHtml: (html: string) => Fragment
  /** The document as the model was given it: of a second call it has not seen what the first one made. */
  given?: () => ToldDocument | undefined
  /**
   * Called once at the end of a run that has altered the document, but not when it wrote into a
   * blank one, where there is nothing to decide on.
   */
  onSuggested: () => void
  /**
   * Told of a change as soon as it was tried. The place comes as a function, because later changes
   * can still alter the words by which it is named.
   */
  onOutcome?: (outcome: Outcome) => void
}

/**
 * The two maps below outlive a single run and are keyed by the object that `answer()` returns, so
 * calls of one answer know of each other and a new answer starts afresh. Without `answer` nothing
 * is remembered between calls.
 */
export function suggestChangesTool(editor: EditedDocument, signature: Suggesting): AssistantTool {
  const { label, answer, onSuggested, onOutcome } = signature
  /** By answers. A model that mends one change often gives all of its list again. */
  const done = new WeakMap<object, Set<string>>()
  /** Documents that were empty, as an answer has left them: a long contract comes in several calls. */
  const begun = new WeakMap<object, Node>()
  return {
    name: 'suggest_changes',
    label,
    description: DESCRIPTION,
    inputSchema: INPUT,
    // Tries the changes in order, then rewrites the references they have touched, then looks at
    // the numbers of the result, and words the answer last. Each step needs the document as the
    // one before has left it.
    async run({ changes }, { stopped }) {
      // This fails the whole call, whereas a change that cannot be placed costs only its own line.
      if (!Array.isArray(changes) || changes.length === 0) throw new Error('"changes" is a list of {old, new} or {old, add_after}')
      // The document before the first change. What comes later is compared with it, so it has to
      // be taken here.
      const told = asItIs(editor)
      // These three lists are shared by all changes of the call. Through them a later change can
      // know what an earlier one has added or renamed.
      const additions: Additions = new WeakMap()
      const renamed: Renamed[] = []
      const references: ChangedReference[] = []
      // Successes of this call go into `made` and not in here, so the same change given twice
      // within one call is tried twice; it is skipped from the next call on.
      const earlier = (answer && done.get(answer())) ?? new Set()
      const made = new Set<string>()
      const { doc } = told.view.state
      // Blank means that changes are not being recorded and there are no words, or that the
      // document is the very node this answer left behind. Any edit in between yields another
      // node, and from then on changes are tracked.
      const isBlank = !editor.snapshot.isRecording && (documentText(doc).trim() === '' || (!!answer && begun.get(answer()) === doc))
      // Functions and not strings: they are called when all is done, so that numbers and words in
      // the answer are those of the final document.
      const outcomes: (() => string)[] = []
      const suggest = (change: unknown, index: number): (() => string) => {
        // Turns null or a bare string into an object whose fields read as undefined, so a
        // malformed entry gets its own line instead of breaking the loop.
        const wanted = Object(change) as WantedChange
        const key = JSON.stringify(wanted)
        if (earlier.has(key)) return () => `${index + 1}: an earlier call has done this already`
        // How many changes from this one on name the same words. Of two with equal "old" the first
        // gets 2 and the second 1, which lets equal rows be filled one after the other.
        const repeats = changes.slice(index).filter(other => Object(other).old === wanted.old).length
        try {
          const { words, place } = makeChange(editor, [told, signature.given?.() ?? told], wanted, {
            ...signature,
            references,
            isBlank,
            additions,
            renamed,
            repeats,
          })
          if (place) onOutcome?.({ isDone: true, place, old: wanted.old ?? '', call: changes })
          // Reached only when the change was made: one that failed can be given again and is tried
          // anew.
          made.add(key)
          return () => `${index + 1}: ${words()}`
        } catch (error) {
          // Anything but words that were not found is a real failure and ends the run.
          if (!(error instanceof NotFound)) throw error
          onOutcome?.({ isDone: false, place: () => quoted(wanted.old || wanted.new || ''), old: wanted.old ?? '', call: changes })
          return () => `${index + 1}: not done: ${error.message}`
        }
      }
      const leave = followPlaces()
      try {
        let rested = performance.now()
        for (const [index, change] of changes.entries()) {
          if (performance.now() - rested > MOST_HELD_MS) {
            // Hundreds of changes would hold up whoever writes meanwhile.
            await new Promise(resolve => void setTimeout(resolve))
            // Asked only after a pause. Stopping ends the loop and not the run: what was made up
            // to here still gets its references and its lines in the answer.
            if (stopped.aborted) break
            rested = performance.now()
          }
          outcomes.push(suggest(change, index))
        }
        // Done after the loop, when the changes that the references depend on are all in.
        for (const reference of references) {
          const tr = rewrittenReference(editor, reference)
          if (tr) editor.suggest(tr, signature.author, answer?.())
        }
        if (editor.view.state.doc !== told.view.state.doc && !isBlank) onSuggested()
        const wrong = wrongTypedNumber(editor)
        // A number that was already out of order in the document as the model knew it is not put
        // down to this call.
        const isNew = wrong && !wrongTypedNumber(signature.given?.() ?? told)
        const misled = misledReferences(signature.given?.() ?? told, editor)
        return [
          ...outcomes.map(outcome => outcome()),
          ...(isNew
            ? [`Now "${wrong.label}" follows "${wrong.before}". Mend the numbers from there on, and where the text refers to them`]
            : []),
          ...(misled.length > 0
            ? [`These references are typed, and do not follow. Mend those that mean this document: ${misled.join('; ')}`]
            : []),
        ].join('\n')
      } finally {
        // In `finally`, so that changes made before a failure are remembered and a second attempt
        // does not make them twice.
        if (answer) done.set(answer(), new Set([...earlier, ...made]))
        // The node that the next call of this answer compares with, to go on writing plainly.
        if (answer && isBlank) begun.set(answer(), editor.view.state.doc)
        leave()
      }
    },
  }
}
