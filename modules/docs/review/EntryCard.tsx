// The current entry of the margin, open: who, when and what, and what can be done with it.

import { Check, RotateCcw, Trash2, X } from 'lucide-react'
import { useLayoutEffect } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, IconButton } from '../../../page/ui'
import type { CommentRecord } from '../../../main/docx'
import { CommentField, WrittenAt, useStore } from '../../editor'
import { addComment, answerComment, commentsOf, deleteComment, resolveComment } from '../editing/comments'
import { commentElementId } from '../model/comment-ranges'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import { ChangeWords } from './ChangeWords'
import { markWords } from './mark-words'
import type { ChangeEntry, CommentEntry, Entry, FindingEntry } from '../editing/review/entries'

/**
 * The kinds of entry are told apart by the property they carry, which also narrows the type for
 * the card. A new kind needs its own line here, or its card stays empty.
 */
export function EntryCard({ desk, entry }: { desk: DocsDesk; entry: Entry }) {
  return (
    <div className="review-card">
      {'change' in entry && <ChangeCard desk={desk} entry={entry} />}
      {'comment' in entry && <CommentCard desk={desk} entry={entry} />}
      {'finding' in entry && <FindingCard desk={desk} entry={entry} />}
    </div>
  )
}

/**
 * The buttons hand over a verdict and no change: decideCurrent acts on what the review holds as
 * current. The card must therefore be shown for the current entry, as the margin does, or the
 * decision would fall on another change than the one that is read.
 */
function ChangeCard({ desk: { editor, review }, entry: { change } }: { desk: DocsDesk; entry: ChangeEntry }) {
  const t = useStrings(DOCS_STRINGS)
  return (
    <>
      <Signature person={editor.people.numberOf(change.author)} author={change.author} date={change.date} />
      <p dir="auto">
        <ChangeWords editor={editor} change={change} />
      </p>
      {editor.canDecide && (
        <div className="comment-actions">
          <Button size="small" onClick={() => review.decideCurrent(true)}>
            <Check />
            {t('accept')}
          </Button>
          <Button size="small" onClick={() => review.decideCurrent(false)}>
            <X />
            {t('reject')}
          </Button>
        </div>
      )}
    </>
  )
}

/**
 * Unlike a change, the finding itself is passed on when it is settled. The buttons are there while
 * the view holds something reviewed; without it the finding can still be read. It has no date, so
 * its signature shows the name of the playbook alone.
 */
function FindingCard({ desk: { editor, view }, entry: { finding, playbook } }: { desk: DocsDesk; entry: FindingEntry }) {
  const t = useStrings(DOCS_STRINGS)
  const reviewed = useStore(view, snapshot => snapshot.reviewed)
  return (
    <>
      <Signature person={editor.people.numberOf(playbook)} author={playbook} date={undefined} />
      <p dir="auto">
        <strong>{finding.title}</strong>
      </p>
      <p dir="auto">{finding.position}</p>
      {reviewed && (
        <div className="comment-actions">
          <Button size="small" onClick={() => reviewed.settle(finding, 'applied')}>
            <Check />
            {t('putFix')}
          </Button>
          <Button size="small" onClick={() => reviewed.settle(finding, 'dismissed')}>
            <X />
            {t('dismiss')}
          </Button>
        </div>
      )}
    </>
  )
}

function CommentCard({ desk: { editor, actions }, entry: { comment, answers } }: { desk: DocsDesk; entry: CommentEntry }) {
  const t = useStrings(DOCS_STRINGS)
  const { canComment } = editor
  // Draws the first comment and its answers alike and tells them apart by identity, so `comment`
  // has to be the very object that is put into the list below. Answers get their delete button
  // here; that of the first comment stands beside the resolve button at the end of the card.
  const words = (one: CommentRecord) => (
    <div key={one.id} className="review-comment" data-answer={one === comment ? undefined : ''}>
      <Signature person={editor.people.numberOf(one.author)} author={one.author} date={one.date} />
      <p dir="auto">{one.text}</p>
      {canComment && one !== comment && (
        <IconButton
          size="small"
          icon={<Trash2 />}
          label={t('deleteComment')}
          onClick={() => editor.run(deleteComment(one.id, editor.comments))}
        />
      )}
    </div>
  )
  return (
    <>
      {[comment, ...answers].map(words)}
      {canComment && (
        <>
          <CommentField
            label={t('reply')}
            subject={comment.id}
            onSend={text => {
              // Asked when the answer is sent, from the state of that moment, because the comment
              // may have gone since the card was drawn. In that case no answer is written.
              const isThere = commentsOf(editor.view.state.doc, editor.shown.comments).some(({ id }) => id === comment.id)
              if (isThere) actions.run(answerComment(comment.id, text, editor.comments))
            }}
          />
          <div className="comment-actions">
            <Button size="small" onClick={() => editor.run(resolveComment(comment.id, !comment.done, editor.comments))}>
              {comment.done ? <RotateCcw /> : <Check />}
              {t(comment.done ? 'reopen' : 'resolve')}
            </Button>
            <IconButton
              size="small"
              icon={<Trash2 />}
              label={t('deleteComment')}
              onClick={() => editor.run(deleteComment(comment.id, editor.comments))}
            />
          </div>
        </>
      )}
    </>
  )
}

/** On the words from `from` to `to`. */
export function NewComment({ desk: { editor, view }, from, to }: { desk: DocsDesk; from: number; to: number }) {
  const t = useStrings(DOCS_STRINGS)
  // Runs again when one of the places moves, not at each rendering, since two numbers are compared
  // and no object. What markWords returns serves as the cleanup, which React runs before the next
  // marking and when the card is taken away.
  useLayoutEffect(() => markWords(editor.view, { from, to }), [editor, from, to])
  // Shared by sending and cancelling: the field is closed first, then the focus goes back to the
  // text.
  const end = (): void => {
    view.change({ isCommenting: false })
    editor.focus()
  }
  return (
    <div className="review-card">
      <CommentField
        label={t('comment')}
        isFirst
        onSend={text => {
          // The comment has to be added before the list is read, and the new one is expected at
          // its end. Its element id becomes the chosen entry, so that the margin can open it once
          // the field is closed. With an empty list no entry is chosen.
          editor.run(addComment(text, editor.comments))
          const added = commentsOf(editor.view.state.doc, editor.shown.comments).at(-1)
          view.change({ entry: added && commentElementId(added.id) })
          end()
        }}
        onCancel={end}
      />
    </div>
  )
}

/**
 * The number of the person is put on the name as data, for the style sheet. Without a date the
 * name stands alone.
 */
function Signature({ person, author, date }: { person: number; author: string; date: string | undefined }) {
  return (
    <div className="review-signature">
      <strong data-person={person}>{author}</strong>
      {date && <WrittenAt date={date} />}
    </div>
  )
}
