// The row below the toolbar while the document is reviewed.

import { Ellipsis, X } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { Checkbox, MenuButton, Toolbar, ToolbarButton, ToolbarGroup, ToolbarRoom } from '../../../page/ui'
import { CommandButton, CommandItem, useStore } from '../../editor'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import { changeText } from './ChangeWords'
import { authorOf, type Entry } from '../editing/review/entries'
import { useEntries } from './use-entries'

/** Keeps its place while the document is opened. */
export function EmptyReviewBar() {
  // Needs no desk, so it can stand there before an editor exists. It uses the same region and
  // toolbar as the full bar, with nothing inside.
  const t = useStrings(DOCS_STRINGS)
  return (
    <div data-region="bar">
      <Toolbar label={t('review')} moreLabel={t('more')}>
        {undefined}
      </Toolbar>
    </div>
  )
}

export function ReviewBar({ desk }: { desk: DocsDesk }) {
  const t = useStrings(DOCS_STRINGS)
  const { editor, commands, view } = desk
  // The count below finds the current entry by identity, so `current` has to be one of the objects
  // in `entries`; an equal copy would be counted as 0.
  const { doc, entries, current } = useEntries(desk)
  const isRecording = useStore(editor, snapshot => snapshot.isRecording)
  // Compared with the id of the current entry before anything is said: an entry that is current
  // without having been chosen stays silent. The second check there is for the case that both are
  // undefined.
  const chosen = useStore(view, snapshot => snapshot.entry)
  const total = entries.length
  /** Where the user has come to, for those who do not see it. */
  const saidOf = (entry: Entry): string => {
    // Looked up in the document that came with the entries, since their places count in that one.
    const number = editor.clauses.at(doc, entry.from)
    const words = 'change' in entry ? changeText(editor, entry.change, t) : 'finding' in entry ? entry.finding.title : entry.comment.text
    // Places in the list begin at 0: the third of seven entries has index 2 and is told as 3 of 7.
    const place = t('countOf', { current: entries.indexOf(entry) + 1, total })
    // The place comes first, then clause, author and words. Parts that are empty, such as the
    // number outside a clause, are dropped, so no comma is left without words.
    return [place, number && t('clauseNumber', { number }), authorOf(entry), words].filter(Boolean).join(', ')
  }
  // The status element stays on the page even when it has nothing to say, because screen readers
  // announce a change of text within a live region. While no entry is current, the count shows the
  // bare total.
  return (
    <div data-region="bar">
      <Toolbar label={t('review')} moreLabel={t('more')}>
        <ToolbarGroup label={t('trackChanges')}>
          <label className="track-changes">
            <Checkbox
              checked={isRecording}
              disabled={editor.freedom !== 'all'}
              onChange={event => editor.setRecording(event.target.checked)}
            />
            {t('trackChanges')}
          </label>
        </ToolbarGroup>
        <ToolbarGroup label={t('changesAndComments')}>
          <CommandButton command={commands['previous-entry']} />
          <CommandButton command={commands['next-entry']} />
          <span className="entry-count">
            {total === 0 ? t('nothingToReview') : current ? t('countOf', { current: entries.indexOf(current) + 1, total }) : total}
          </span>
          <CommandButton command={commands['accept-change']} hasWord />
          <CommandButton command={commands['reject-change']} hasWord />
          <MenuButton label={t('more')} button={<ToolbarButton icon={<Ellipsis />} label={t('more')} />}>
            <CommandItem command={commands['accept-all']} />
            <CommandItem command={commands['reject-all']} />
          </MenuButton>
        </ToolbarGroup>
        <span className="said" role="status">
          {chosen === current?.id && current ? saidOf(current) : ''}
        </span>
        <ToolbarRoom />
        <ToolbarGroup label={t('comment')}>
          <CommandButton command={commands['insert-comment']} hasWord />
          <ToolbarButton icon={<X />} label={t('close')} onClick={() => view.change({ isReviewing: false })} />
        </ToolbarGroup>
      </Toolbar>
    </div>
  )
}
