// @vitest-environment happy-dom
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { drawForTests } from '../../../test/fakes/react-page'
import { CommentField } from './CommentField'
import { hasDrafts, sendDrafts } from './drafts'

drawForTests()

test('words that are not sent wait for what they are about, and never go to anything else', async () => {
  const sent: string[] = []
  const about = (subject: string) => (
    <CommentField label="Comment" isFirst subject={subject} onSend={text => void sent.push(`${subject}: ${text}`)} />
  )
  const field = () => screen.getByRole<HTMLTextAreaElement>('textbox')
  const page = render(about('slide 2'))
  fireEvent.change(field(), { target: { value: 'VAT is missing' } })
  // The field stays mounted and gets another subject, so the draft store is read under another
  // key: the words for slide 2 stay in it, and slide 3 starts empty.
  page.rerender(about('slide 3'))
  expect(field().value).toBe('')
  fireEvent.change(field(), { target: { value: 'Too long' } })
  page.rerender(about('slide 2'))
  expect(field().value).toBe('VAT is missing')
  page.unmount()
  // Unmounting clears what lies under the field's own id, not what has a subject. Each draft kept
  // the onSend it was written with, so the words still go to their own slide.
  expect([hasDrafts(), await sendDrafts(), hasDrafts()]).toEqual([true, true, false])
  expect(sent).toEqual(['slide 2: VAT is missing', 'slide 3: Too long'])
})
