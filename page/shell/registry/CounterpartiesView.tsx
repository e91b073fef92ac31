// The home screen's counterparties: what the registry of the service offers is asked first. Then companies are added and found again, and
// one of them shows its dossier in place of the list.

import { BuildingComplex } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import type { RegistryLimits } from '../../../main/service/records/limits'
import type { RegistryCapabilities, RegistrySubject } from '../../../main/service/records/registry'
import { useI18n } from '../strings'
import { Button } from '../../ui'
import { useAccount } from '../account/account'
import { EmptyBlock, PageView, SignedOutView } from '../patterns'
import { AddSubject } from './adding/AddSubject'
import { Dossier } from './dossier/Dossier'
import { SubjectHistory } from './history/SubjectHistory'
import { REGISTRY_LANG as lang } from './language'
import { QuotaLine } from './parts'
import { answerOf } from '../requests'
import { ProblemNotice, problemOf, type Problem } from './problems'
import { QuickCheckView } from './quick-check/QuickCheckView'

/**
 * The registry is a component of its own so that the service is asked only once somebody is signed
 * in. Signing out unmounts it, and the open dossier and the last row go with it.
 */
export function CounterpartiesView() {
  const { t } = useI18n()
  const { status } = useAccount()
  if (!status.loggedIn) return <SignedOutView title={t('ktCpTitle')} icon={BuildingComplex} hint={t('ktCpSignInHint')} />
  return <Registry />
}

/**
 * Draws the quick check, a dossier or the list. The hooks stand above the early returns, as React
 * needs the same ones at each drawing, and their state lasts while one screen replaces another.
 */
function Registry() {
  const { t } = useI18n()
  const { offer, ask, setLimits } = useOffer()
  const [open, setOpen] = useState<{ id: string; name: string; subject?: RegistrySubject }>()
  /** Whose row has the focus when the list comes back. */
  const [lastId, setLastId] = useState<string>()
  // Given to the list as its `version`. A deletion may end after the user has gone back, when the
  // list is already on the screen and must be told.
  const [deletions, setDeletions] = useState(0)
  const [isQuick, setQuick] = useState(false)

  if (isQuick) {
    // The quick check is reached from the screen without a registry, so the service is asked again
    // on the way back and the old answer is not shown.
    const back = (): void => {
      setQuick(false)
      ask()
    }
    return <QuickCheckView aside={<Button onClick={back}>{t('ktRgBackToRegistry')}</Button>} />
  }
  // A dossier needs the limits from the offer, so it is shown only while that is on. Its `key`
  // starts it afresh for each company.
  if (offer.kind === 'on' && open) {
    return (
      <Dossier
        key={open.id}
        id={open.id}
        name={open.name}
        initial={open.subject}
        isCheckLeft={offer.capabilities.limits.available}
        onLimits={setLimits}
        onBack={() => setOpen(undefined)}
        onDeleted={() => {
          // By now the user may have gone back, and on to another one.
          setOpen(known => (known?.id === open.id ? undefined : known))
          // Counted even when another dossier is open. If A's deletion ends while B is shown, B
          // stays, and the list still gets a new version.
          setDeletions(known => known + 1)
        }}
      />
    )
  }
  // `lastId` is not cleared on the way back: the row then has the focus, and `AddSubject` no
  // longer takes it.
  const openSubject = (id: string, name: string, subject?: RegistrySubject): void => {
    setOpen({ id, name, subject })
    setLastId(id)
  }
  return (
    <PageView
      title={t('ktCpTitle')}
      subtitle={t(lang === 'pt' ? 'ktRgSubtitlePt' : 'ktRgSubtitleRu')}
      isBusy={offer.kind === 'loading'}
      actions={offer.kind === 'on' && <QuotaLine limits={offer.capabilities.limits} />}
      notices={offer.kind === 'error' && <ProblemNotice problem={offer.problem} />}
    >
      {offer.kind === 'error' && (
        <div>
          <Button onClick={ask}>{t('ktRgRetry')}</Button>
        </div>
      )}
      {offer.kind === 'absent' && (
        <EmptyBlock icon={BuildingComplex} text={t('ktRgNotHere')}>
          <div className="section-actions">
            <Button onClick={ask}>{t('ktRgRetry')}</Button>
            {/* It needs no registry. */}
            <Button onClick={() => setQuick(true)}>{t('ktRgQuickCheck')}</Button>
          </div>
        </EmptyBlock>
      )}
      {(offer.kind === 'loading' || offer.kind === 'on') && (
        <AddSubject
          capabilities={offer.kind === 'on' ? offer.capabilities : undefined}
          takesFocus={lastId === undefined}
          onOpen={openSubject}
          onLimits={setLimits}
        />
      )}
      {offer.kind === 'on' && (
        <SubjectHistory kinds={offer.capabilities.subjectKinds} version={deletions} focusedId={lastId} onOpen={openSubject} />
      )}
    </PageView>
  )
}

/**
 * Capabilities exist only under `on`, so each use of them must check `kind` first.
 */
type Offer =
  | { kind: 'loading' }
  /** This service has no registry. */
  | { kind: 'absent' }
  | { kind: 'error'; problem: Problem }
  | { kind: 'on'; capabilities: RegistryCapabilities }

/**
 * Holds the one copy of the offer. Parts of the screen report new limits through `setLimits`,
 * which replaces them within the known capabilities and does nothing unless the offer is on.
 */
function useOffer(): { offer: Offer; ask: () => void; setLimits: (limits: RegistryLimits) => void } {
  const [offer, setOffer] = useState<Offer>({ kind: 'loading' })
  // Does not set `loading` itself: at first that is the initial state, and later `ask` sets it.
  // The code `unavailable` means that there is no registry; any other failure is a problem to
  // show.
  const load = useCallback(() => {
    void answerOf(kestroRegistry.capabilities()).then(answer => {
      if (answer.ok) setOffer({ kind: 'on', capabilities: answer.value })
      else setOffer(answer.code === 'unavailable' ? { kind: 'absent' } : { kind: 'error', problem: problemOf(answer) })
    })
  }, [])
  // `load` keeps its identity, so drawing again does not ask again. It returns nothing, as an
  // effect may return only a cleanup function.
  useEffect(load, [load])
  return {
    offer,
    // With `loading` set first, the retry buttons are gone while the answer is awaited.
    ask: () => {
      setOffer({ kind: 'loading' })
      load()
    },
    setLimits: useCallback(
      limits => setOffer(known => (known.kind === 'on' ? { kind: 'on', capabilities: { ...known.capabilities, limits } } : known)),
      [],
    ),
  }
}
