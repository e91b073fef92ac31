// What people have said about the slide.

import { MessageSquare, Trash2 } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { IconButton } from '../../../page/ui'
import { CommentField, SidePanel, WrittenAt } from '../../editor'
import { useSlideDetails } from '../desk/use-details'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import './comments-panel.css'

/**
 * Nothing is kept in state here. The id of the slide is taken from the snapshot while rendering,
 * and both the delete buttons and the comment field close over it, so an edit goes to the slide
 * that the panel was drawn for.
 */
export function CommentsPanel({ desk: { editor }, onClose }: { desk: SlidesDesk; onClose: () => void }) {
  const t = useStrings(SLIDES_STRINGS)
  // Details that are not there yet count as an empty list, so the hint about no comments shows in
  // that case as well.
  const comments = useSlideDetails(editor)?.comments ?? []
  const slide = editor.snapshot.slideId
  return (
    <SidePanel
      label={t('comments')}
      head={
        <>
          <MessageSquare aria-hidden />
          <span>{t('comments')}</span>
        </>
      }
      onClose={onClose}
    >
      <div className="slide-comments">
        {comments.length === 0 && <p>{t('noComments')}</p>}
        {comments.map(({ authorId, idx, author, dt, text, isReply }) => (
          <article key={`${authorId} ${idx}`} data-reply={isReply}>
            <header>
              <b>{author}</b>
              <WrittenAt date={dt} />
              <IconButton
                size="small"
                icon={<Trash2 />}
                label={t('delete')}
                onClick={() => void editor.edit([{ op: 'deleteComment', target: { slide }, authorId, idx }])}
              />
            </header>
            <p>{text}</p>
          </article>
        ))}
        <CommentField
          label={t('comment')}
          isFirst
          subject={slide}
          onSend={async text => {
            // The snapshot is read again on sending, because the slide may have been deleted while
            // someone was writing. No slide with that id is left then, and the answer is true
            // without an edit that would have no target. Otherwise the edit's own applied flag is
            // the answer.
            const isGone = editor.snapshot.deck.slides.every(({ id }) => id !== slide)
            return isGone || (await editor.edit([{ op: 'addComment', target: { slide }, text }])).applied
          }}
        />
      </div>
    </SidePanel>
  )
}
