// What is open at a cell.

import { useStore } from '../../editor'
import type { Desk } from '../desk/desk'
import { NoteEditor } from './notes/NoteEditor'
import { EntryHint } from './validation/EntryHint'

export function AtCell({ desk }: { desk: Desk }) {
  const atCell = useStore(desk.view, snapshot => snapshot.atCell)
  const close = (): void => desk.view.change({ atCell: undefined })
  // The hint gives way while a note is open. Closing the note clears `atCell`, and the hint comes
  // back.
  return atCell ? <NoteEditor desk={desk} place={atCell.place} onClose={close} /> : <EntryHint desk={desk} />
}
