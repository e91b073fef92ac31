// One playbook as it is stored: who has it, where it comes from, and its rules.

import { useState } from 'react'
import type { PlaybookRule } from '../../../common/service-input'
import type { Playbook } from '../../../main/service/records/playbooks'
import { useI18n } from '../strings'
import { Button, ConfirmDialog } from '../../ui'
import { BackButton, Badge, Card, Notice, PageView, Pair, Pairs } from '../patterns'
import type { DeskState, PlaybookDesk } from './playbook-desk'
import { PlaybookIssue } from './PlaybookIssue'
import { clauseKey, scopeKeys, severityKey } from './vocabulary'
import './playbook-reader.css'

/**
 * The playbook comes from the state as well, but is passed by itself so that its type rules out
 * the empty case; PlaybooksView renders the reader only when there is one.
 */
export interface PlaybookReaderProps {
  desk: PlaybookDesk
  state: DeskState
  playbook: Playbook
}

/**
 * Changes nothing itself: each action is handed to the desk, and its result comes back as new
 * state. Deleting is offered for editable playbooks only, while the edit button stands for the
 * others too, so desk.startEditing has to cope with both. PlaybooksView keys the reader by the
 * playbook's id, so a dialog left open for one playbook does not carry over to the next.
 */
export function PlaybookReader({ desk, state: { issue, isBusy, caughtUpWith }, playbook }: PlaybookReaderProps) {
  const { t } = useI18n()
  const [isRemoving, setRemoving] = useState(false)
  // The update strip needs an editable copy whose source has moved on. With source.version 3 and
  // source.currentVersion 5 it shows and names version 5; with 5 and 5 it stays away, though the
  // line with the source's title remains.
  const { id, title, description, scope, rules, version, editable, source } = playbook
  return (
    <PageView
      title={title}
      subtitle={description}
      takesFocus
      isBusy={isBusy}
      back={<BackButton onBack={() => desk.close()}>{t('ktPbBack')}</BackButton>}
      actions={
        <>
          {editable && (
            <Button look="quiet" tone="danger" onClick={() => setRemoving(true)}>
              {t('ktPbDelete')}
            </Button>
          )}
          <Button look="primary" onClick={() => desk.startEditing(playbook)}>
            {t('ktPbEdit')}
          </Button>
        </>
      }
      notices={
        (issue || caughtUpWith !== undefined) && (
          <>
            <PlaybookIssue issue={issue} />
            {caughtUpWith !== undefined && <Notice tone="info">{t('ktPbSourceAccepted', { version: caughtUpWith })}</Notice>}
          </>
        )
      }
    >
      <div className="playbook-origin">
        <Badge tone="muted">{t(scopeKeys(scope).long)}</Badge>
        <Badge tone="muted">{t('ktPbRulesCount', { count: rules.length })}</Badge>
        <Badge tone="muted">{t('ktPbVersion', { version })}</Badge>
        {source && <span>{t('ktPbBasedOn', { title: source.title, version: source.version })}</span>}
      </div>
      {editable && source && source.currentVersion > source.version && (
        <div className="playbook-update">
          <p>{t('ktPbSourceUpdated', { version: source.currentVersion })}</p>
          <Button aria-disabled={isBusy} onClick={isBusy ? undefined : () => void desk.compare(playbook)}>
            {t('ktPbSourceCompare')}
          </Button>
        </div>
      )}
      {rules.map(rule => (
        <RuleCard key={rule.id} rule={rule} />
      ))}
      {isRemoving && (
        <ConfirmDialog
          title={t('ktPbDeleteConfirm', { title })}
          cancelLabel={t('ktPbCancel')}
          confirmLabel={t('ktPbDelete')}
          isDangerous
          onCancel={() => setRemoving(false)}
          onConfirm={() => {
            // Closed before the removal starts, so the dialog does not stay up while the desk
            // works.
            setRemoving(false)
            // The promise is not awaited here. What follows is seen through the desk's state.
            void desk.remove(id)
          }}
        />
      )}
    </PageView>
  )
}

function RuleCard({ rule }: { rule: PlaybookRule }) {
  const { t } = useI18n()
  return (
    <Card
      title={rule.title}
      aside={
        <span className="playbook-badges">
          <Badge tone="muted">{t(clauseKey(rule.clauseType))}</Badge>
          <Badge tone="muted">{t(severityKey(rule.severity))}</Badge>
        </span>
      }
    >
      <RuleTexts rule={rule} />
    </Card>
  )
}

/**
 * Shared with the comparison, so that a rule reads the same in both places. The position has its
 * row even when it is empty; the other three appear only when they hold text, so null and an empty
 * string both drop out.
 */
export function RuleTexts({ rule: { position, fallback, redLine, guidance } }: { rule: PlaybookRule }) {
  const { t } = useI18n()
  // The order here is the order on the screen. With no fallback, a red line and no guidance, the
  // rows are position and red line. "as const" keeps the keys literal, which is what lets t()
  // accept them.
  const rows = [
    ['ktPbRuleFallback', fallback],
    ['ktPbRuleRedLine', redLine],
    ['ktPbRuleGuidance', guidance],
  ] as const
  return (
    <div className="rule-texts">
      <Pairs>
        <Pair label={t('ktPbRulePosition')} isWide>
          {position}
        </Pair>
        {rows.map(
          ([key, text]) =>
            text && (
              <Pair key={key} label={t(key)} isWide>
                {text}
              </Pair>
            ),
        )}
      </Pairs>
    </div>
  )
}
