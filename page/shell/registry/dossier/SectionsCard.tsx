// What the registers hold about the subject, a table for each source.

import { useState } from 'react'
import { brandLangOf } from '../../../../common'
import { isRegistryUrl } from '../../../../common/service-input'
import type { RegistrySection, RegistrySubject } from '../../../../main/service/records/registry'
import { useI18n } from '../../strings'
import { Button } from '../../../ui'
import { Bars, Card, DataTable } from '../../patterns'
import { pluralWord } from '../formats'
import { REGISTRY_LANG as lang } from '../language'
import { SourceLink } from '../parts'
import { answerOf } from '../../requests'
import { ProblemNotice, problemOf, type Problem } from '../problems'
import { hostOf } from './evidence'
import { sectionsBesideProfile, useSections } from './sections'

/**
 * The size of each further page. The first rows come with the section itself, so their number does
 * not depend on this.
 */
const PAGE_ROWS = 20

/**
 * Until sections arrive, shown stays undefined, and the card tells the wait in two ways: a note
 * while the checks still run, bars once they have ended and the sections are being read. A problem
 * takes the place of both.
 */
export function SectionsCard({ subject }: { subject: RegistrySubject }) {
  const { t } = useI18n()
  const { reading, sections, problem } = useSections(subject)
  const shown = sections && sectionsBesideProfile(sections, subject.profile)
  // Sections came, but the profile card already tells all of them, so this card would be empty. An
  // empty answer is a different case: the card stays and says that nothing was found. The return
  // must stay below the hooks, which have to run on every render.
  if (sections && sections.length > 0 && shown?.length === 0) return null
  // The reading is part of each table's key, so a new reading mounts the tables afresh. With the
  // section id alone, a table would keep the rows it had loaded before.
  return (
    <Card title={t('ktRgSections')}>
      <ProblemNotice problem={problem} />
      {!shown && !problem && (subject.checking ? <p className="form-note">{t('ktRgSectionsPending')}</p> : <Bars />)}
      {shown?.length === 0 && <p className="form-note">{t('ktRgSectionsEmpty')}</p>}
      {shown?.map(section => (
        <SectionTable key={`${reading} ${section.id}`} subjectId={subject.uuid} section={section} />
      ))}
    </Card>
  )
}

function SectionTable({ subjectId, section }: { subjectId: string; section: RegistrySection }) {
  const { t, lang: pageLang } = useI18n()
  const { id, title, note, sourceUrl, columns, rowCount, total } = section
  // The initial rows are taken once, on mounting. Later changes to section.rows do not reach this
  // state, which is why the parent changes the key.
  const [rows, setRows] = useState(section.rows)
  const [problem, setProblem] = useState<Problem>()
  const [isLoading, setLoading] = useState(false)
  // The rows already held give the offset. With 20 of 45 rows held, the first click asks from 20
  // and the next from 40, which brings the last 5. A failed answer leaves the rows as they are and
  // shows the problem, so another click asks for the same page again.
  const loadMore = async (): Promise<void> => {
    setLoading(true)
    const answer = await answerOf(kestroRegistry.sectionPage(subjectId, id, { offset: rows.length, limit: PAGE_ROWS }))
    setLoading(false)
    setProblem(answer.ok ? undefined : problemOf(answer))
    if (answer.ok) setRows(known => [...known, ...answer.value.rows])
  }
  // A null total means that the number is not known, and nothing is then said about it. A total of
  // 500 with a rowCount of 100 is partial. The button goes by rowCount, so loading stops at 100
  // and never aims at 500.
  const isPartial = total !== null && total > rowCount
  // While a page loads, the button loses its handler and is marked with aria-disabled, so a second
  // click cannot ask for the same offset and add the same rows twice.
  return (
    <div className="card-part">
      <div className="registry-section">
        <h3 lang={lang}>{title}</h3>
        <span className="form-note">
          {isPartial
            ? t('ktRgSectionTotal', { total, records: pluralWord(t('ktRgWordRecords'), total, brandLangOf(pageLang)), count: rowCount })
            : t('ktRgSectionShown', { shown: rows.length, count: rowCount })}
        </span>
        {isRegistryUrl(sourceUrl) && (
          <SourceLink url={sourceUrl} tip={hostOf(sourceUrl!)}>
            {t('ktRgOfficialSite')}
          </SourceLink>
        )}
      </div>
      {note && (
        <p className="form-note" lang={lang}>
          {note}
        </p>
      )}
      <DataTable
        caption={title}
        hasHiddenCaption
        lang={lang}
        columns={columns.map(({ key, label, numeric }) => ({ key, label, isNumeric: numeric }))}
      >
        {rows.map(({ key, cells }) => (
          <tr key={key}>
            {columns.map(column => (
              <td key={column.key} data-numeric={column.numeric ? '' : undefined}>
                {cells[column.key] && <SourceLink url={cells[column.key]!.url}>{cells[column.key]!.text}</SourceLink>}
              </td>
            ))}
          </tr>
        ))}
      </DataTable>
      <ProblemNotice problem={problem} />
      {rows.length < rowCount && (
        <Button className="section-more" aria-disabled={isLoading} onClick={isLoading ? undefined : () => void loadMore()}>
          {t(isLoading ? 'ktRgLoading' : 'ktRgMore')}
        </Button>
      )}
    </div>
  )
}
