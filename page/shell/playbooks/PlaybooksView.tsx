// The home screen's playbooks: the list, and in its place what is opened from it.

import { BookMarked } from 'lucide-react'
import { useCallback, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { useI18n } from '../strings'
import { useAccount } from '../account/account'
import { SignedOutView } from '../patterns'
import { ALL_PLAYBOOKS } from './catalogue-filter'
import { PlaybookEditor } from './editor/PlaybookEditor'
import { PlaybookList } from './PlaybookList'
import { PlaybookReader } from './PlaybookReader'
import { deskOf, type PlaybookDesk } from './playbook-desk'
import { SourceComparison } from './SourceComparison'

/**
 * The desk's hooks live in Playbooks, below this check, so that the early return skips none of
 * them.
 */
export function PlaybooksView() {
  const { t } = useI18n()
  const { status } = useAccount()
  if (!status.loggedIn) return <SignedOutView title={t('ktPbTitle')} icon={BookMarked} hint={t('ktPbSignInHint')} />
  // Runs at each render, so deskOf has to return the same desk for the same id; otherwise the
  // effect below would leave and enter again each time.
  return <Playbooks desk={deskOf(`${status.user?.id}`)} />
}

function Playbooks({ desk }: { desk: PlaybookDesk }) {
  const state = useSyncExternalStore(desk.subscribe, desk.read)
  // Kept here rather than in the list, which is unmounted while a playbook is open.
  const [filter, setFilter] = useState(ALL_PLAYBOOKS)
  /** The playbook whose tile has the focus when the list comes back. */
  const [lastId, setLastId] = useState<number>()
  useLayoutEffect(() => {
    desk.enter()
    return () => desk.leave()
  }, [desk])
  const open = useCallback(
    (id: number) => {
      setLastId(id)
      void desk.open(id)
    },
    [desk],
  )

  // The order decides: an edit covers a comparison, and a comparison covers the reader. Ending the
  // edit uncovers whatever the state still holds beneath it.
  const { edit, playbook, comparison } = state
  if (edit) return <PlaybookEditor desk={desk} state={state} edit={edit} />
  if (playbook && comparison) return <SourceComparison desk={desk} state={state} playbook={playbook} comparison={comparison} />
  if (playbook) return <PlaybookReader key={playbook.id} desk={desk} state={state} playbook={playbook} />
  return <PlaybookList desk={desk} state={state} filter={filter} onFilter={setFilter} focusedId={lastId} onOpen={open} />
}
