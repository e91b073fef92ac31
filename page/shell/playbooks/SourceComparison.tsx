// What has changed in the playbook that a copy was made from. The user picks the rules that the copy takes over.

import { GitCompareArrows } from 'lucide-react'
import { useState } from 'react'
import type { PlaybookRule } from '../../../common/service-input'
import type { Playbook, PlaybookSourceChange, PlaybookSourceDiff } from '../../../main/service/records/playbooks'
import { useI18n, type ShellKey } from '../strings'
import { Button, Checkbox } from '../../ui'
import { BackButton, Badge, EmptyBlock, PageView } from '../patterns'
import { withItem } from '../sets'
import type { DeskState, PlaybookDesk } from './playbook-desk'
import { PlaybookIssue } from './PlaybookIssue'
import { RuleTexts } from './PlaybookReader'
import './source-comparison.css'

/**
 * The card looks a kind up with Object.hasOwn, so a kind that is not in this table gets no badge
 * instead of a missing text key.
 */
const CHANGE_KIND_KEYS: Record<PlaybookSourceChange['kind'], ShellKey> = {
  changed: 'ktPbSourceKindChanged',
  added: 'ktPbSourceKindAdded',
  removed: 'ktPbSourceKindRemoved',
}

export interface SourceComparisonProps {
  desk: PlaybookDesk
  state: DeskState
  playbook: Playbook
  comparison: PlaybookSourceDiff
}

/**
 * The picks live here until one of the two buttons hands them to the desk: keeping sends an empty
 * list, accepting sends the picked rule ids. Both pass the playbook along, and both are off while
 * the desk is busy, as is the way back.
 */
export function SourceComparison({ desk, state: { issue, isBusy }, playbook, comparison }: SourceComparisonProps) {
  const { t } = useI18n()
  // The picks are worked out once, when the view is mounted. For changes a, b and c of which only
  // b is in conflict, they begin as a and c, and b waits for the user.
  const { source, changes } = comparison
  /** What the user has changed himself is his to decide. */
  const [picked, setPicked] = useState<ReadonlySet<string>>(
    () => new Set(changes.filter(({ conflict }) => !conflict).map(({ ruleId }) => ruleId)),
  )
  // Built on the latest set and not on the one of this render, so that two quick picks do not undo
  // each other.
  const pick = (ruleId: string, isPicked: boolean): void => setPicked(known => withItem(known, ruleId, isPicked))
  // An empty list is what the keep button sends, so accepting with nothing picked would mean the
  // same as keeping. aria-disabled does not stop a click by itself, which is why the handler is
  // taken away too.
  const cannotAccept = isBusy || picked.size === 0
  return (
    <PageView
      title={t('ktPbSourceDiffTitle')}
      subtitle={
        <>
          {t('ktPbSourceDiffSubtitle', { from: source.version, to: source.currentVersion })}
          <br />
          {t('ktPbBasedOn', { title: source.title, version: source.version })}
        </>
      }
      takesFocus
      isBusy={isBusy}
      back={<BackButton onBack={() => !isBusy && desk.endComparison()}>{t('ktPbBack')}</BackButton>}
      actions={
        <>
          <Button aria-disabled={isBusy} onClick={isBusy ? undefined : () => void desk.accept(playbook, [])}>
            {t('ktPbSourceKeep')}
          </Button>
          <Button
            look="primary"
            aria-disabled={cannotAccept}
            onClick={cannotAccept ? undefined : () => void desk.accept(playbook, [...picked])}
          >
            {t('ktPbSourceAccept')}
          </Button>
        </>
      }
      notices={issue && <PlaybookIssue issue={issue} />}
    >
      {changes.length === 0 && <EmptyBlock icon={GitCompareArrows} text={t('ktPbSourceNoChanges')} />}
      {changes.map(change => (
        <ChangeCard
          key={change.ruleId}
          change={change}
          isPicked={picked.has(change.ruleId)}
          isOff={isBusy}
          onPick={isPicked => pick(change.ruleId, isPicked)}
        />
      ))}
    </PageView>
  )
}

interface ChangeCardProps {
  change: PlaybookSourceChange
  isPicked: boolean
  isOff: boolean
  onPick: (isPicked: boolean) => void
}

/**
 * Either edition can be absent, and its column is then left out. A conflict without a copyRule
 * gets the badge for a rule that the user removed; with one, it gets the plain conflict badge.
 */
function ChangeCard({ change: { kind, conflict, sourceRule, copyRule }, isPicked, isOff, onPick }: ChangeCardProps) {
  const { t } = useI18n()
  // The source's title wins when both editions exist, so a rule renamed in the copy is still
  // headed by the source's name.
  const title = (sourceRule ?? copyRule)?.title ?? ''
  return (
    <section className="card source-change" data-conflict={conflict ? '' : undefined} aria-label={title}>
      <label>
        <Checkbox checked={isPicked} disabled={isOff} onChange={event => onPick(event.target.checked)} />
        <strong dir="auto">{title}</strong>
        {Object.hasOwn(CHANGE_KIND_KEYS, kind) && <Badge tone="muted">{t(CHANGE_KIND_KEYS[kind])}</Badge>}
        {conflict && <Badge tone="warn">{t(copyRule ? 'ktPbSourceConflict' : 'ktPbSourceRemovedByYou')}</Badge>}
      </label>
      <div className="source-editions">
        {sourceRule && <Edition title={t('ktPbSourceTheirs')} rule={sourceRule} />}
        {copyRule && <Edition title={t('ktPbSourceOurs')} rule={copyRule} />}
      </div>
    </section>
  )
}

/**
 * Both columns go through RuleTexts, so their rows keep the same order and can be read side by
 * side.
 */
function Edition({ title, rule }: { title: string; rule: PlaybookRule }) {
  return (
    <div>
      <h3>{title}</h3>
      <RuleTexts rule={rule} />
    </div>
  )
}
