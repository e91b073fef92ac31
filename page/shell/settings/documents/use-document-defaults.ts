// The look of new documents while it is set: what is stored, and over it what the user has typed since.

import { useEffect, useState } from 'react'
import type { DocumentDefaults } from '../../../../common/service-input'
import { answerOr } from '../../requests'
import {
  fontIssue,
  formFromStored,
  settleField,
  settleForm,
  storedFromForm,
  type DocumentForm,
  type FormIssues,
  type NumberField,
} from './document-form'

const SAVED_MS = 2500

/** Typing in one of them may have mended the other. */
const PARTNERS: Partial<Record<NumberField, NumberField>> = {
  first: 'indent',
  indent: 'first',
  top: 'bottom',
  bottom: 'top',
  left: 'right',
  right: 'left',
}

export interface DocumentDefaultsForm {
  form: DocumentForm
  issues: FormIssues
  status: 'idle' | 'saved' | 'failed'
  isBusy: boolean
  canSave: boolean
  type: (changes: Partial<DocumentForm>) => void
  /** The user has left the field. */
  settle: (field: NumberField | 'font') => void
  save: () => void
  reset: () => void
}

export function useDocumentDefaults(): DocumentDefaultsForm {
  /** Nothing before the main process has answered: until then nobody knows what a save would replace. */
  const [stored, setStored] = useState<DocumentDefaults | null>()
  // Holds just the fields touched since the last save. They lie over the stored ones, so an answer
  // that comes late fills the others and leaves these alone.
  const [typed, setTyped] = useState<Partial<DocumentForm>>({})
  const [issues, setIssues] = useState<FormIssues>({})
  const [status, setStatus] = useState<DocumentDefaultsForm['status']>('idle')
  const [isBusy, setBusy] = useState(false)
  useEffect(() => {
    void answerOr(kestroDocumentDefaults.get(), null).then(setStored)
  }, [])
  // The cleanup stops the timer as soon as the status changes, so an old one cannot wipe out a
  // later message.
  useEffect(() => {
    if (status !== 'saved') return undefined
    const timer = setTimeout(() => setStatus('idle'), SAVED_MS)
    return () => clearTimeout(timer)
  }, [status])

  const form = { ...formFromStored(stored ?? null), ...typed }
  // sent is the very object that typed was when saving began. type() makes a new one, so an
  // unchanged identity means that nothing was typed meanwhile. After a failure typed is kept, and
  // the save can be tried again.
  const store = async (value: DocumentDefaults | null, sent: Partial<DocumentForm>): Promise<void> => {
    setBusy(true)
    const isStored = await answerOr(kestroDocumentDefaults.set(value), false)
    setBusy(false)
    setStatus(isStored ? 'saved' : 'failed')
    if (!isStored) return
    setStored(value)
    // What was typed meanwhile is still to be saved.
    setTyped(known => (known === sent ? {} : known))
  }
  return {
    form,
    issues,
    status,
    isBusy,
    canSave: stored !== undefined && !isBusy && Object.keys(typed).length > 0 && Object.keys(issues).length === 0,
    // Takes issues away but finds none: that waits until a field is left or saved. A change of top
    // also clears bottom, as both carry the same issue.
    type: changes => {
      setTyped(known => ({ ...known, ...changes }))
      setStatus('idle')
      const fields = Object.keys(changes) as NumberField[]
      const mended = new Set<string>(fields.flatMap(field => [field, PARTNERS[field] ?? field]))
      setIssues(known => Object.fromEntries(Object.entries(known).filter(([field]) => !mended.has(field))))
    },
    settle: field => {
      if (field === 'font') {
        const font = fontIssue(form.font)
        return font && setIssues(known => ({ ...known, font }))
      }
      // typed is touched only if settling changed something. Otherwise merely passing through a
      // field would count as a change and enable saving.
      const settled = settleField(form, field)
      const { lineRule } = settled
      if (settled[field] !== form[field] || lineRule !== form.lineRule) setTyped(known => ({ ...known, [field]: settled[field], lineRule }))
      setIssues(settleForm(settled).issues)
    },
    save: () => {
      // Settled once more, because Enter submits from a field that has not been left yet.
      const settled = settleForm(form)
      setIssues(settled.issues)
      if (Object.keys(settled.issues).length === 0) void store(storedFromForm(settled.form), typed)
    },
    // Null stands for nothing set. typed goes along as sent, so a successful reset drops the
    // unsaved input too.
    reset: () => {
      setIssues({})
      void store(null, typed)
    },
  }
}
