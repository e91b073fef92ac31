// A finding about somebody else: the user says why.

import { useState } from 'react'
import { KESTRO_INPUT_MAX } from '../../../../common/service-input'
import type { RegistryFlag, RegistrySubject } from '../../../../main/service/records/registry'
import { useI18n, type ShellKey } from '../../strings'
import { FormDialog, TextArea } from '../../../ui'
import { FormField } from '../../patterns'
import { REGISTRY_LANG as lang } from '../language'
import { answerOf } from '../../requests'
import { ProblemNotice, problemOf, type Problem } from '../problems'

/**
 * Takes a comment on one flag and stores it together with the decision 'false-positive'. The
 * comment is checked here first and sent only if it passes. A refusal stays in the dialog with the
 * text kept, and a success hands the renewed subject to the caller, which closes the dialog.
 */
export interface FalsePositiveDialogProps {
  subjectId: string
  flag: RegistryFlag
  onCancel: () => void
  onSaved: (subject: RegistrySubject) => void
}

export function FalsePositiveDialog({ subjectId, flag, onCancel, onSaved }: FalsePositiveDialogProps) {
  const { t } = useI18n()
  // A comment from an earlier decision is offered for editing, and null becomes an empty text.
  const known = flag.decisionComment ?? ''
  const [text, setText] = useState(known)
  const [error, setError] = useState<ShellKey>()
  const [problem, setProblem] = useState<Problem>()
  const [isSaving, setSaving] = useState(false)
  // The trimmed text is what is checked, compared and sent: "  ok " counts as two characters, and
  // added spaces alone are no change.
  const comment = text.trim()

  const save = async (): Promise<void> => {
    const wrong = errorOf(comment)
    // Set also when nothing is wrong, which clears the error of an earlier try.
    setError(wrong)
    if (wrong) return
    setSaving(true)
    const answer = await answerOf(kestroRegistry.decide(subjectId, flag.uuid, { decision: 'false-positive', comment }))
    // Set back before the answer is looked at, so the form can be used again after a refusal.
    setSaving(false)
    if (answer.ok) onSaved(answer.value)
    else setProblem(problemOf(answer))
  }
  return (
    <FormDialog
      title={t('ktRgFalsePositive')}
      cancelLabel={t('ktRgCancel')}
      submitLabel={t(isSaving ? 'ktRgSaving' : 'ktRgSave')}
      isChanged={comment !== known.trim()}
      isBusy={isSaving}
      onCancel={onCancel}
      onSubmit={() => void save()}
    >
      <strong lang={lang}>{flag.title}</strong>
      <FormField label={t('ktRgDecisionComment')} isRequired hint={t('ktRgFalseHint')} error={error && t(error)}>
        {control => (
          <TextArea
            {...control}
            rows={3}
            maxLength={KESTRO_INPUT_MAX.registryComment}
            value={text}
            onChange={event => setText(event.target.value)}
          />
        )}
      </FormField>
      <ProblemNotice problem={problem} />
    </FormDialog>
  )
}

/**
 * Only spaces count as empty, because the comment comes in trimmed. A text of exactly the maximum
 * length passes. The length is tested although the field has a maxLength, since that limits typing
 * but not a text that was filled in from the start.
 */
function errorOf(comment: string): ShellKey | undefined {
  if (!comment) return 'ktRgCommentRequired'
  return comment.length > KESTRO_INPUT_MAX.registryComment ? 'ktRgCommentTooLong' : undefined
}
