// What the register holds about a subject. The labels are the page's, the values the register's.

import type { ReactNode } from 'react'
import type { RegistryFinanceYear, RegistryProfile, RegistrySubject } from '../../../../main/service/records/registry'
import { useI18n, type ShellKey } from '../../strings'
import { Badge, Bars, Card, CardPart, DataTable, Pair, Pairs } from '../../patterns'
import { registryDay, registryMoney, registryNumber } from '../formats'
import { REGISTRY_LANG as lang } from '../language'
import { COMPANY_SIZE_WORDS, profileStatusTone, profileStatusWord } from '../words'

/**
 * The person block and the company block are decided separately: a person's own details stand
 * whether or not a profile has come, and a person with a profile gets both blocks. The placeholder
 * is for the others alone, bars while checks run and a note once they have stopped without a
 * profile.
 */
export function ProfileCard({ subject }: { subject: RegistrySubject }) {
  const { t } = useI18n()
  const { kind, profile, checking } = subject
  // Only the exact kind 'person' counts. Any other kind, an entrepreneur for one, takes the
  // company branch and shows the profile or the placeholder.
  const isPerson = kind === 'person'
  return (
    <Card title={t('ktRgProfile')} isBusy={!profile && checking}>
      {isPerson && <PersonDetails subject={subject} />}
      {profile && <CompanyDetails profile={profile} />}
      {!profile && !isPerson && (checking ? <Bars /> : <p className="form-note">{t('ktRgProfileEmpty')}</p>)}
    </Card>
  )
}

/**
 * These rows come from the subject itself, so they do not wait for a profile. The full name is
 * joined from the parts that are filled: 'A', '' and 'B' give "A B". Only when all three are empty
 * does the plain name take their place.
 */
function PersonDetails({ subject }: { subject: RegistrySubject }) {
  const { lastName, firstName, middleName, name, birthDate, passportMasked, taxId } = subject
  return (
    <Details
      details={[
        { label: 'ktRgFullName', value: [lastName, firstName, middleName].filter(Boolean).join(' ') || name },
        { label: 'ktRgBirthDate', value: registryDay(birthDate, lang) },
        { label: 'ktRgPassportMasked', value: passportMasked },
        { label: 'ktRgInn', value: taxId },
      ]}
    />
  )
}

/**
 * Each possible row is listed here and Details drops those without a value, which is why most
 * fields need no condition. Numbers are the exception: a bare 0 would be dropped as empty, so they
 * pass isNumber and are formatted first. A share capital of 0 becomes a text and stays, while null
 * becomes false and goes.
 */
function CompanyDetails({ profile }: { profile: RegistryProfile }) {
  const { t } = useI18n()
  // The lists in a profile are read without a guard, so they must be arrays even when nothing is
  // known; an empty one joins to '' and its row disappears. The VAT flag has three states: true
  // and false each get a badge, anything else leaves the row out. Arrears pass their own rule to
  // Money, because here it is the amount above zero that is bad.
  const { status, shareCapital, taxArrears, employees, vatValid, companySize, secondaryActivities, heads, founders, finances } = profile
  return (
    <>
      <Details
        details={[
          { label: 'ktRgFullName', value: profile.fullName },
          {
            label: 'ktRgRegStatus',
            value: <Badge tone={profileStatusTone(status)}>{profile.statusText || profileStatusWord(status, lang)}</Badge>,
          },
          { label: 'ktRgLegalForm', value: profile.legalForm },
          { label: 'ktRgShareCapital', value: isNumber(shareCapital) && registryMoney(shareCapital, lang) },
          { label: 'ktRgEuid', value: lang === 'pt' && profile.regNumber },
          { label: 'ktRgLei', value: profile.lei },
          { label: 'ktRgRegistered', value: registryDay(profile.registeredAt, lang) },
          { label: 'ktRgAddress', value: profile.address },
          { label: 'ktRgRegion', value: profile.region },
          { label: 'ktRgActivity', value: profile.activity },
          { label: 'ktRgPurpose', value: profile.purpose, isLong: true },
          { label: 'ktRgSecondary', value: secondaryActivities.length > 0 && <Lines texts={secondaryActivities} />, isLong: true },
          { label: 'ktRgSize', value: companySize && COMPANY_SIZE_WORDS[companySize]?.[lang] },
          { label: 'ktRgEmployees', value: isNumber(employees) && registryNumber(employees, lang) },
          { label: 'ktRgTaxArrears', value: isNumber(taxArrears) && <Money value={taxArrears} isBad={taxArrears > 0} /> },
          { label: 'ktRgTaxRegimes', value: profile.taxRegimes.join(', ') },
          {
            label: 'ktRgVies',
            value: typeof vatValid === 'boolean' && (
              <Badge tone={vatValid ? 'ok' : 'warn'}>{t(vatValid ? 'ktRgViesValid' : 'ktRgViesInvalid')}</Badge>
            ),
            isOurs: true,
          },
          { label: 'ktRgTaxName', value: profile.taxAuthorityName },
          { label: 'ktRgTaxAddress', value: profile.taxAuthorityAddress },
          { label: 'ktRgIdentifiers', value: profile.identifiers.map(({ label, value }) => `${label} ${value}`).join(' · ') },
          { label: 'ktRgPhones', value: profile.phones.join(', ') },
          { label: 'ktRgEmails', value: profile.emails.join(', ') },
          { label: 'ktRgWebsite', value: profile.website },
        ]}
      />
      <People title={t('ktRgHeads')} people={heads.map(({ name, position, taxId }) => ({ name, details: [position, taxId] }))} />
      <People
        title={t('ktRgFounders')}
        people={founders.map(({ name, sharePercent, taxId }) => ({
          name,
          details: [isNumber(sharePercent) && t('ktRgShare', { n: registryNumber(sharePercent, lang) }), taxId],
        }))}
      />
      {finances.length > 0 && <FinanceTable finances={finances} />}
    </>
  )
}

/**
 * One row of the list before it is known whether it will be shown. The label serves both as the
 * translation key and as the React key, so a list may hold each label once.
 */
interface Detail {
  label: ShellKey
  /** Left out when there is none. */
  value: ReactNode
  isLong?: boolean
  /** In the page's language. */
  isOurs?: boolean
}

/**
 * The filter goes by truthiness: null, undefined, false, '' and a bare 0 all remove the row. An
 * element is truthy even if it renders nothing, so a caller must withhold it by a condition, as is
 * done for the secondary activities. Values are marked with the register's language unless the row
 * is ours, which then inherits the language of the page.
 */
function Details({ details }: { details: readonly Detail[] }) {
  const { t } = useI18n()
  return (
    <Pairs>
      {details
        .filter(({ value }) => value)
        .map(({ label, value, isLong, isOurs }) => (
          <Pair key={label} label={t(label)} isWide={isLong} lang={isOurs ? undefined : lang}>
            {value}
          </Pair>
        ))}
    </Pairs>
  )
}

/**
 * The texts have no ids and may repeat, so the position is the key. That is enough while the items
 * hold no state of their own.
 */
function Lines({ texts }: { texts: readonly string[] }) {
  return (
    <ul>
      {texts.map((text, index) => (
        <li key={index}>{text}</li>
      ))}
    </ul>
  )
}

interface Person {
  name: string
  /**
   * False and null are allowed so that callers can write a condition in place. People drops them
   * before joining: [false, '123'] gives "123" with no stray separator.
   */
  details: readonly (string | false | null)[]
}

function People({ title, people }: { title: string; people: readonly Person[] }) {
  // Without this an empty list would still leave its heading on the card.
  if (people.length === 0) return null
  return (
    <CardPart title={title}>
      <ul lang={lang}>
        {people.map(({ name, details }, index) => (
          <li key={index}>
            {name} <span className="form-note">{details.filter(Boolean).join(' · ')}</span>
          </li>
        ))}
      </ul>
    </CardPart>
  )
}

function FinanceTable({ finances }: { finances: readonly RegistryFinanceYear[] }) {
  const { t } = useI18n()
  // The longest bar belongs to the largest revenue by absolute value, with null counted as 0.
  // Revenues of 200, -50 and null give a best of 200 and widths of 100%, 25% and 0%. The 1 keeps
  // the division valid when no year has a revenue; every width is then 0%.
  const best = Math.max(1, ...finances.map(({ revenue }) => Math.abs(revenue ?? 0)))
  // The cells are written by hand in the order of the columns, so a change to one list needs the
  // same change in the other. The year is the row key and must not repeat. The bar is hidden from
  // assistive technology because the revenue cell before it already tells the figure.
  return (
    <div className="card-part">
      <DataTable
        caption={t('ktRgFinances')}
        columns={[
          { key: 'year', label: t('ktRgColYear') },
          { key: 'revenue', label: t('ktRgColRevenue'), isNumeric: true },
          { key: 'bar', label: t('ktRgRevenueBar'), isHidden: true },
          { key: 'profit', label: t('ktRgColProfit'), isNumeric: true },
          { key: 'assets', label: t('ktRgColAssets'), isNumeric: true },
          { key: 'equity', label: t('ktRgColEquity'), isNumeric: true },
          { key: 'employees', label: t('ktRgColEmployees'), isNumeric: true },
        ]}
      >
        {finances.map(({ year, revenue, profit, assets, equity, employees }) => (
          <tr key={year}>
            <th scope="row">{year}</th>
            <td data-numeric="">{registryMoney(revenue, lang)}</td>
            <td className="revenue-bar">
              <span aria-hidden style={{ width: `${Math.round((Math.abs(revenue ?? 0) / best) * 100)}%` }} />
            </td>
            <td data-numeric="">
              <Money value={profit} />
            </td>
            <td data-numeric="">{registryMoney(assets, lang)}</td>
            <td data-numeric="">
              <Money value={equity} />
            </td>
            <td data-numeric="">{registryNumber(employees, lang)}</td>
          </tr>
        ))}
      </DataTable>
    </div>
  )
}

/** Red when it speaks against the company: a loss, unless something else is said. */
export function Money({ value, isBad = (value ?? 0) < 0 }: { value: number | null; isBad?: boolean }) {
  // The default is worked out from the value only when the caller leaves isBad out. So -5 is red
  // and null, counted as 0, is not, while arrears of 5 are red because the caller says so.
  return <span className={isBad ? 'form-error' : undefined}>{registryMoney(value, lang)}</span>
}

/**
 * Zero passes, which a plain truthiness test would refuse. As a type guard it also lets the
 * formatter after && receive a number instead of number or null.
 */
function isNumber(value: unknown): value is number {
  return typeof value === 'number'
}
