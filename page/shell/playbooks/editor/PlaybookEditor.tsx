// The form of a playbook. What keeps it from being saved is told above it, and the field that is meant gets the focus.

import { useEffect, useRef, useState } from 'react'
import { PLAYBOOK_INPUT_MAX as MAX } from '../../../../common/service-input'
import { useI18n } from '../../strings'
import { Button, ConfirmDialog, Dropdown, TextArea, TextField } from '../../../ui'
import { ActionLine, FormField, Notice, PageView } from '../../patterns'
import { draftChanged, type PlaybookDraft } from '../draft'
import type { DeskState, Edit, PlaybookDesk } from '../playbook-desk'
import { PlaybookIssue } from '../PlaybookIssue'
import { contractTypeLabel, contractTypesFor, scopeKeys, sideAfterSwitch, sideLabel, sidesFor } from '../vocabulary'
import { RulesEditor } from './RulesEditor'
import { useTooLong } from './use-too-long'
import './playbook-editor.css'

export interface PlaybookEditorProps {
  desk: PlaybookDesk
  state: DeskState
  edit: Edit
}

/**
 * The draft belongs to the desk: each keystroke goes out through desk.change or desk.changeRules
 * and comes back in a new edit. Only the open question is kept here, so leaving the editor loses
 * nothing but that.
 */
export function PlaybookEditor({ desk, state: { issue, isBusy }, edit }: PlaybookEditorProps) {
  const { t } = useI18n()
  // The baseline is what the draft is compared with on cancelling. If the two are equal, the
  // editor gives up at once; otherwise it asks first.
  const { draft, baseline, isSaving } = edit
  // One value for both dialogs, so that they are never open together.
  const [question, setQuestion] = useState<'discard' | 'reload'>()
  // Wraps the fields but not the notices, so the search for a wrong field stays within the form.
  const form = useRef<HTMLDivElement>(null)
  // Runs after the render that shows the issue, when the fields are in the page. It depends on the
  // issue's identity: a second failed save moves the focus again only if the desk sets a new
  // object. If no field is wrong, as can happen with a conflict, the focus stays where it is.
  useEffect(() => {
    if (issue) wrongField(form.current!)?.focus()
  }, [issue])

  // Reloading needs a stored playbook, so a draft without an id gets the message but no button.
  // The dialog below relies on this check when it takes the id as present.
  const isConflict = issue?.key === 'ktPbErrConflict' && draft.id !== null
  const isOff = isBusy || isSaving
  // A stored playbook gives the focus to the page. A new one leaves it to the title field, which
  // has autoFocus; if both took it, they would compete.
  return (
    <PageView
      title={t(draft.id === null ? 'ktPbNewTitle' : 'ktPbEditTitle')}
      subtitle={t('ktPbEditSubtitle')}
      takesFocus={draft.id !== null}
      isBusy={isSaving}
      notices={
        issue && (
          <>
            <PlaybookIssue issue={issue} />
            {isConflict && (
              <Button aria-disabled={isOff} onClick={isOff ? undefined : () => setQuestion('reload')}>
                {t('ktPbConflictReload')}
              </Button>
            )}
          </>
        )
      }
    >
      {draft.sourcePlaybookId !== null && <Notice tone="info">{t('ktPbCopyBanner')}</Notice>}
      {/* Enter in a field saves nothing: the firm works with what is saved. */}
      <div ref={form} className="playbook-form">
        <HeadFields draft={draft} onChange={changes => desk.change(changes)} />
        <RulesEditor rules={draft.rules} onChange={desk.changeRules} />
        <ActionLine>
          <Button onClick={() => (draftChanged(draft, baseline) ? setQuestion('discard') : desk.giveUp())}>{t('ktPbCancel')}</Button>
          <Button look="primary" aria-disabled={isOff} onClick={isOff ? undefined : () => void desk.save()}>
            {t(isSaving ? 'ktPbSaving' : 'ktPbSave')}
          </Button>
        </ActionLine>
      </div>
      {question === 'discard' && (
        <ConfirmDialog
          title={t('ktPbDiscardConfirm')}
          cancelLabel={t('ktPbKeepEditing')}
          confirmLabel={t('ktPbDiscard')}
          isDangerous
          onCancel={() => setQuestion(undefined)}
          onConfirm={() => desk.giveUp()}
        />
      )}
      {question === 'reload' && (
        <ConfirmDialog
          title={t('ktPbConflictReloadConfirm')}
          cancelLabel={t('ktPbKeepEditing')}
          confirmLabel={t('ktPbConflictReload')}
          isDangerous
          onCancel={() => setQuestion(undefined)}
          onConfirm={() => {
            // The editor stays mounted until the state holds no edit, so the dialog has to be
            // closed by hand.
            setQuestion(undefined)
            void desk.open(draft.id!)
          }}
        />
      )}
    </PageView>
  )
}

/**
 * Lengths are measured on trimmed text because inputOf trims these fields before they are sent,
 * and draftIssue measures its result. With a limit of 10, ten letters and a trailing space pass in
 * both places. The draft itself keeps the space, or nobody could type a second word.
 */
function HeadFields({ draft, onChange }: { draft: PlaybookDraft; onChange: (changes: Partial<PlaybookDraft>) => void }) {
  const { t } = useI18n()
  const tooLong = useTooLong()
  // Renamed because sideLabel is also the function from the vocabulary that names the options
  // further down.
  const { id, title, contractType, side, sideLabel: ourName, counterpartyLabel, scope, description } = draft
  // Picking a contract type sends the side along in the same change, worked out from the new type
  // and the old side, so the draft does not hold the new type with a side that has yet to be
  // adjusted. The scope can be picked only while the draft has no id; after that it is shown as
  // locked text.
  return (
    <div className="playbook-fields">
      <FormField label={t('ktPbFieldTitle')} error={tooLong(title.trim(), MAX.title)}>
        {control => (
          <TextField
            {...control}
            aria-required
            // Whoever begins a playbook types its name first.
            autoFocus={id === null}
            value={title}
            onChange={event => onChange({ title: event.target.value })}
          />
        )}
      </FormField>
      <FormField label={t('ktPbFieldContractType')}>
        {control => (
          <Dropdown
            id={control.id}
            ariaLabel={t('ktPbFieldContractType')}
            value={contractType}
            options={contractTypesFor(contractType).map(value => ({ value, label: contractTypeLabel(value, t) }))}
            onPick={picked => onChange({ contractType: picked, side: sideAfterSwitch(picked, side) })}
          />
        )}
      </FormField>
      <FormField label={t('ktPbFieldSide')}>
        {control => (
          <Dropdown
            id={control.id}
            ariaLabel={t('ktPbFieldSide')}
            value={side}
            options={sidesFor(contractType, side).map(value => ({ value, label: sideLabel(value, t) }))}
            onPick={picked => onChange({ side: picked })}
          />
        )}
      </FormField>
      <FormField label={t('ktPbFieldSideLabel')} error={tooLong(ourName.trim(), MAX.partyLabel)}>
        {control => (
          <TextField
            {...control}
            aria-required
            placeholder={t('ktPbFieldSidePlaceholder')}
            value={ourName}
            onChange={event => onChange({ sideLabel: event.target.value })}
          />
        )}
      </FormField>
      <FormField label={t('ktPbFieldCounterpartyLabel')} error={tooLong(counterpartyLabel.trim(), MAX.partyLabel)}>
        {control => (
          <TextField
            {...control}
            placeholder={t('ktPbFieldCounterpartyPlaceholder')}
            value={counterpartyLabel}
            onChange={event => onChange({ counterpartyLabel: event.target.value })}
          />
        )}
      </FormField>
      <FormField label={t('ktPbFieldScope')}>
        {control =>
          id === null ? (
            <Dropdown
              id={control.id}
              ariaLabel={t('ktPbFieldScope')}
              value={scope}
              options={(['personal', 'organization'] as const).map(value => ({ value, label: t(scopeKeys(value).long) }))}
              onPick={picked => onChange({ scope: picked === 'organization' ? picked : 'personal' })}
            />
          ) : (
            // The field keeps its place in the tab order, so that the reason can be read.
            <TextField
              {...control}
              className="playbook-locked"
              readOnly
              data-tip={t('ktPbScopeLocked')}
              aria-description={t('ktPbScopeLocked')}
              value={t(scopeKeys(scope).long)}
            />
          )
        }
      </FormField>
      <div className="playbook-description">
        <FormField label={t('ktPbFieldDescription')} error={tooLong(description.trim(), MAX.description)}>
          {control => (
            <TextArea {...control} rows={2} value={description} onChange={event => onChange({ description: event.target.value })} />
          )}
        </FormField>
      </div>
    </div>
  )
}

/** Too long, or empty where something has to stand. */
function wrongField(form: HTMLElement): HTMLElement | undefined {
  // The fields come in document order and include those of the rule cards, so the first match is
  // the topmost wrong field.
  const fields = [...form.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input, textarea')]
  // Works from the ARIA attributes alone: a field that loses aria-required is no longer found when
  // it is empty. Spaces count as empty, as in draftIssue. With a title filled in and only spaces
  // in the side label, the side label gets the focus.
  return fields.find(field => field.matches('[aria-invalid="true"]') || (field.matches('[aria-required="true"]') && !field.value.trim()))
}
