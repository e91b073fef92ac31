// One line of the margin: who, and what.

import { useStrings } from '../../../page/strings'
import { initialsOf } from '../editing/comments'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import { ChangeWords } from './ChangeWords'
import { authorOf, type Entry } from '../editing/review/entries'

/**
 * The initials are labelled as an image, so a screen reader says the full name instead of single
 * letters. A click hands the whole entry to the review, which goes there; the line itself keeps no
 * state.
 */
export function EntryLine({ desk: { editor, review }, entry }: { desk: DocsDesk; entry: Entry }) {
  const t = useStrings(DOCS_STRINGS)
  const author = authorOf(entry)
  // Changes and findings are never shown as done. The comparison with true turns a missing `done`
  // into false, so the attribute is left out for comments that are still open.
  const isDone = 'comment' in entry && entry.comment.done === true
  return (
    <button type="button" className="review-line" data-done={isDone ? '' : undefined} onClick={() => review.goTo(entry)}>
      <span role="img" aria-label={author} className="review-initials" data-person={editor.people.numberOf(author)} title={author}>
        {initialsOf(author).toLocaleUpperCase()}
      </span>
      {'change' in entry && (
        <span className="review-words">
          <ChangeWords editor={editor} change={entry.change} />
        </span>
      )}
      {'finding' in entry && (
        <span className="review-words" dir="auto">
          {entry.finding.title}
        </span>
      )}
      {'comment' in entry && (
        <span className="review-words" dir="auto">
          {entry.comment.text}
          {entry.answers.length > 0 && <small>{t('answers', { count: entry.answers.length })}</small>}
        </span>
      )}
    </button>
  )
}
