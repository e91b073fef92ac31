// Finds companies in the register, which is free, and checks one of them, which is not.

import { useState, type FormEvent } from 'react'
import { KESTRO_INPUT_MAX, type CounterpartySubjectKind } from '../../../../common/service-input'
import type { RegistryLookupItem } from '../../../../main/service/records/registry'
import { useI18n, type ShellKey } from '../../strings'
import { Button, TextField } from '../../../ui'
import { Badge } from '../../patterns'
import { REGISTRY_LANG as lang } from '../language'
import { answerOf } from '../../requests'
import { ProblemNotice, problemOf } from '../problems'
import { subjectIds } from '../subjects'
import { SUBJECT_KIND_WORDS, profileStatusTone, profileStatusWord } from '../words'
import { lookupQuery, lookupRefusal, nothingFound } from './lookup'
import { useCreation, type AddingProps } from './use-creation'

export interface CompanyLookupProps extends AddingProps {
  kind: CounterpartySubjectKind
  /**
   * False until the capabilities are known: the field accepts text, but the search waits.
   */
  canFind: boolean
  canSearchNames: boolean
  isCheckLeft: boolean
  takesFocus: boolean
}

/**
 * Works in two steps: find fills the candidates, and pick opens or creates the one that is chosen.
 * Both report failures through the one problem of useCreation, and each new search or creation
 * clears the last one.
 */
export function CompanyLookup({ kind, canFind, canSearchNames, isCheckLeft, takesFocus, ...adds }: CompanyLookupProps) {
  const { t } = useI18n()
  const [text, setText] = useState('')
  const [candidates, setCandidates] = useState<readonly RegistryLookupItem[]>([])
  // Holds both a text refused before sending and a search that found nothing; either is shown in
  // the note under the field.
  const [refusal, setRefusal] = useState<ShellKey>()
  const { problem, setProblem, create } = useCreation(adds)
  const [isFinding, setFinding] = useState(false)
  // Compared with the rows by identity, so it must be the very object from candidates, not a copy.
  const [adding, setAdding] = useState<RegistryLookupItem>()
  // Spaces at the ends do not count towards the minimum length.
  const isReady = canFind && !isFinding && text.trim().length >= KESTRO_INPUT_MAX.registryQueryMin

  const find = async (event: FormEvent): Promise<void> => {
    event.preventDefault()
    // The button is only aria-disabled, so a click or the Enter key still submits the form; this
    // check is what stops it.
    if (!isReady) return
    const refused = lookupRefusal(text, lang, canSearchNames)
    // The old results go before the refusal is looked at; otherwise a refused text would stand
    // above the companies of an earlier search.
    setCandidates([])
    setProblem(undefined)
    setRefusal(refused)
    if (refused) return
    setFinding(true)
    // Labels and spaces are dropped on the way: "NIF 509 442 013" is asked for as "509442013".
    const answer = await answerOf(kestroRegistry.lookup(lookupQuery(text, lang)))
    setFinding(false)
    if (!answer.ok) return setProblem(problemOf(answer))
    const { items, reason } = answer.value
    setCandidates(items)
    // An empty list is a successful answer, so it is told as a note at the field and not as a
    // problem.
    if (items.length === 0) setRefusal(nothingFound(reason))
  }
  const pick = async (candidate: RegistryLookupItem): Promise<void> => {
    const { kind: found, taxId, regNumber, name, existingSubjectUuid } = candidate
    // A company that has a dossier is opened without a creation, so no check is spent and it works
    // with none left.
    if (existingSubjectUuid) return adds.onOpen(existingSubjectUuid, name || taxId || '')
    if (!taxId) return
    setAdding(candidate)
    // The kind is that of the company found, which may differ from the one picked above. Spreading
    // false, null or an empty string adds nothing, so regNumber goes along only in the Russian
    // contour and a missing name is left out.
    await create({ kind: found, taxId, ...(lang === 'ru' && regNumber && { regNumber }), ...(name && { name }) })
    setAdding(undefined)
  }

  return (
    <>
      <form className="lookup-form" onSubmit={event => void find(event)}>
        <TextField
          aria-label={kind === 'entrepreneur' ? SUBJECT_KIND_WORDS.entrepreneur[lang] : t('ktRgSearchLabel')}
          aria-invalid={refusal !== undefined}
          aria-describedby="lookup-note"
          placeholder={t(placeholderOf(lang, canSearchNames))}
          maxLength={KESTRO_INPUT_MAX.registryQuery}
          autoComplete="off"
          autoFocus={takesFocus}
          value={text}
          onChange={event => {
            // Typing takes back the refusal, but the candidates stay until the next search.
            setText(event.target.value)
            setRefusal(undefined)
          }}
        />
        <Button type="submit" aria-disabled={!isReady}>
          {t(isFinding ? 'ktRgFinding' : 'ktRgFind')}
        </Button>
      </form>
      <div id="lookup-note">
        {refusal && (
          <p className="form-error" role="alert">
            {t(refusal)}
          </p>
        )}
        <p className="form-note">{t(isCheckLeft ? 'ktRgLookupHint' : 'ktRgExhausted')}</p>
      </div>
      <ProblemNotice problem={problem} />
      {candidates.length > 0 && (
        <ul className="card-part" aria-label={t('ktRgResults')}>
          {candidates.map((candidate, index) => (
            <Candidate
              key={index}
              candidate={candidate}
              isOnly={candidates.length === 1}
              isAdding={candidate === adding}
              isOff={adding !== undefined || (!candidate.existingSubjectUuid && (!isCheckLeft || !candidate.taxId))}
              onPick={() => void pick(candidate)}
            />
          ))}
        </ul>
      )}
    </>
  )
}

interface CandidateProps {
  candidate: RegistryLookupItem
  isOnly: boolean
  isAdding: boolean
  /**
   * While one candidate is being added, all rows are off. Otherwise a row is off only when it has
   * no dossier yet and either no check is left or its tax number is missing.
   */
  isOff: boolean
  onPick: () => void
}

/**
 * An off button stays focusable, as it is only aria-disabled; its click handler is therefore
 * removed as well.
 */
function Candidate({ candidate, isOnly, isAdding, isOff, onPick }: CandidateProps) {
  const { t } = useI18n()
  const { name, taxId, address, status, existingSubjectUuid } = candidate
  return (
    <li className="candidate">
      <div lang={lang}>
        <strong>{name || taxId}</strong>
        <small>{subjectIds(candidate, lang).join(' · ')}</small>
        {address && <small>{address}</small>}
      </div>
      {existingSubjectUuid && <Badge tone="muted">{t('ktRgExisting')}</Badge>}
      <Badge tone={profileStatusTone(status)} lang={lang}>
        {profileStatusWord(status, lang)}
      </Badge>
      <Button look={isOnly ? 'primary' : 'plain'} aria-disabled={isOff} onClick={isOff ? undefined : onPick}>
        {t(existingSubjectUuid ? 'ktRgOpenDossier' : isAdding ? 'ktRgChecking' : 'ktRgCheck')}
      </Button>
    </li>
  )
}

/**
 * Portugal has a single text whatever canSearchNames says, because lookupRefusal turns every name
 * away there.
 */
function placeholderOf(lang: string, canSearchNames: boolean): ShellKey {
  if (lang === 'pt') return 'ktRgSearchPlaceholderPt'
  return canSearchNames ? 'ktRgSearchPlaceholderRu' : 'ktRgSearchPlaceholderInn'
}
