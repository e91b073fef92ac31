// What people have said about the slide.

import { MessageSquare, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, IconButton, TextArea } from '../../../page/ui'
import { SidePanel } from '../../shared'
import { useSlideDetails } from '../deck/use-details'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../view/desk'
import './comments-panel.css'

export function CommentsPanel({ desk: { editor }, onClose }: { desk: SlidesDesk; onClose: () => void }) {
  const t = useStrings(SLIDES_STRINGS)
  const comments = useSlideDetails(editor)?.comments ?? []
  const [draft, setDraft] = useState('')
  const slide = editor.snapshot.slideId
  const add = async (): Promise<void> => {
    const { applied } = await editor.edit([{ op: 'addComment', target: { slide }, text: draft.trim() }])
    if (applied) setDraft('')
  }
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
        {comments.map(({ authorId, idx, author, dt, text }) => (
          <article key={`${authorId} ${idx}`}>
            <header>
              <b>{author}</b>
              <time>{shownDate(dt)}</time>
              <IconButton
                size="small"
                icon={<Trash2 />}
                label={t('deleteWord')}
                onClick={() => void editor.edit([{ op: 'deleteComment', target: { slide }, authorId, idx }])}
              />
            </header>
            <p>{text}</p>
          </article>
        ))}
        <TextArea
          aria-label={t('writeComment')}
          placeholder={t('writeComment')}
          value={draft}
          onChange={event => setDraft(event.target.value)}
        />
        <Button look="primary" disabled={draft.trim() === ''} onClick={() => void add()}>
          {t('addComment')}
        </Button>
      </div>
    </SidePanel>
  )
}

function shownDate(text: string): string {
  const date = new Date(text)
  return Number.isNaN(date.getTime()) ? text : date.toLocaleDateString(document.documentElement.lang || undefined, { dateStyle: 'medium' })
}
