// The companies and persons that were checked before, with what their checks found.

import { BuildingComplex } from 'lucide-react'
import { useState } from 'react'
import type { CounterpartySubjectKind } from '../../../../common/service-input'
import type { RegistrySubject } from '../../../../main/service/records/registry'
import { useI18n } from '../../strings'
import { Button, Chips } from '../../../ui'
import { Badge, Bars, EmptyBlock, SearchField, showToast, useFocusOnReturn, useGrowingList } from '../../patterns'
import { dayInSentence } from '../formats'
import { DeleteSubjectDialog } from '../DeleteSubjectDialog'
import { REGISTRY_LANG as lang } from '../language'
import { Counters } from '../parts'
import { ProblemNotice } from '../problems'
import { subjectIds } from '../subjects'
import { SUBJECT_KIND_WORDS, registryWord, subjectStatusTone, subjectStatusWord } from '../words'
import { useSubjects } from './use-subjects'
import './subject-history.css'

export interface SubjectHistoryProps {
  /** Those that can be added. */
  kinds: readonly CounterpartySubjectKind[]
  /** Reads anew when it changes. */
  version: number
  /** Whose dossier was left for this list. */
  focusedId: string | undefined
  onOpen: (id: string, name: string) => void
}

export function SubjectHistory({ kinds, version, focusedId, onOpen }: SubjectHistoryProps) {
  const { t } = useI18n()
  const [search, setSearch] = useState('')
  const [kind, setKind] = useState<CounterpartySubjectKind>()
  const { rows, total, problem, isLoading, loadMore, reload, remove } = useSubjects(search, kind, version)
  const [deleting, setDeleting] = useState<RegistrySubject>()
  const { list, showMore, removing } = useGrowingList(rows?.length ?? 0, loadMore)
  useFocusOnReturn(list, focusedId === undefined ? undefined : rows?.findIndex(({ uuid }) => uuid === focusedId))

  const confirmDeletion = async (subject: RegistrySubject): Promise<void> => {
    setDeleting(undefined)
    removing(rows!.indexOf(subject))
    if (await remove(subject)) showToast({ tone: 'success', text: t('ktRgDeleted') })
  }
  return (
    <section className="subject-history" aria-labelledby="subject-history">
      <header>
        <h2 id="subject-history">{t('ktRgHistory')}</h2>
        <SearchField
          aria-label={t('ktRgHistorySearch')}
          placeholder={t('ktRgHistorySearch')}
          maxLength={200}
          value={search}
          onChange={event => setSearch(event.target.value)}
        />
      </header>
      {kinds.length > 1 && (
        <Chips
          label={t('ktRgKindLabel')}
          value={kind ?? 'all'}
          options={[
            { value: 'all', label: t('ktRgKindAll') },
            ...kinds.map(value => ({ value, label: registryWord(SUBJECT_KIND_WORDS, value, lang), lang })),
          ]}
          onPick={value => setKind(value === 'all' ? undefined : value)}
        />
      )}
      <ProblemNotice problem={problem} />
      {!rows && (problem ? <Button onClick={reload}>{t('ktRgRetry')}</Button> : <Bars />)}
      {rows?.length === 0 && <EmptyBlock icon={BuildingComplex} text={t(search || kind ? 'ktRgHistoryNothing' : 'ktRgHistoryEmpty')} />}
      {rows && rows.length > 0 && (
        <ul className="section-rows subject-rows" ref={list}>
          {rows.map(subject => (
            <SubjectRow
              key={subject.uuid}
              subject={subject}
              onOpen={() => onOpen(subject.uuid, subject.name)}
              onDelete={() => setDeleting(subject)}
            />
          ))}
        </ul>
      )}
      {rows && rows.length < total && (
        <Button className="section-more" aria-disabled={isLoading} onClick={isLoading ? undefined : showMore}>
          {t(isLoading ? 'ktRgLoading' : 'ktRgMore')}
        </Button>
      )}
      {deleting && (
        <DeleteSubjectDialog name={deleting.name} onCancel={() => setDeleting(undefined)} onDelete={() => void confirmDeletion(deleting)} />
      )}
    </section>
  )
}

function SubjectRow({ subject, onOpen, onDelete }: { subject: RegistrySubject; onOpen: () => void; onDelete: () => void }) {
  const i18n = useI18n()
  const { t } = i18n
  const { name, kind, checkedAt, openFlags, status } = subject
  return (
    <li className="section-row subject-row" data-opens="">
      <button type="button" className="section-row-target" onClick={onOpen}>
        <span className="section-row-text">
          <span className="section-row-name" dir="auto">
            {name}
          </span>{' '}
          <span className="section-row-details">
            <span lang={lang}>{[registryWord(SUBJECT_KIND_WORDS, kind, lang), ...subjectIds(subject, lang)].join(' · ')}</span>
            {' · '}
            {checkedAt ? t('ktRgCheckedAt', { date: dayInSentence(checkedAt, lang, i18n) }) : t('ktRgNeverChecked')}
          </span>
        </span>{' '}
        <Counters counts={openFlags} />{' '}
        <span>
          <Badge tone={subjectStatusTone(status)} lang={lang}>
            {subjectStatusWord(status, lang)}
          </Badge>
        </span>
      </button>
      <span className="section-row-action">
        <Button className="section-row-quiet" look="quiet" size="small" aria-label={`${t('ktRgDelete')}: ${name}`} onClick={onDelete}>
          {t('ktRgDelete')}
        </Button>
      </span>
    </li>
  )
}
