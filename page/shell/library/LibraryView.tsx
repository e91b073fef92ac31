// The home screen's library: documents and single clauses that match what the user describes. They open in the browser.

import { Library } from 'lucide-react'
import { useState, type FormEvent } from 'react'
import { KESTRO_INPUT_MAX } from '../../../common/service-input'
import { useI18n, type ShellKey } from '../strings'
import { Button, Chips, Dropdown, Spinner } from '../../ui'
import { useAccount } from '../account/account'
import { EmptyBlock, Notice, PageView, SearchField, SignedOutView, Tile, Tiles } from '../patterns'
import { libraryAuthorities, libraryQueryIssue, scoreText, type Found, type LibraryClause, type LibraryHit } from './hits'
import { useLibrarySearch, type LibraryScope } from './use-library-search'
import './library.css'

/**
 * Lets a signed-in user search the library and shows the answer as tiles, documents first and
 * clauses after them. Typing changes only the local query; submitting hands it to
 * `useLibrarySearch`, whose `found`, `error` and `isBusy` decide between hint, wait line, notice
 * and results. The scope is part of the request, so another one searches again, while the
 * authority merely narrows the hits that are already here. Each tile opens its document through
 * the bridge.
 */
const SCOPES: readonly { value: LibraryScope; label: ShellKey }[] = [
  { value: 'all', label: 'ktLibScopeAll' },
  { value: 'mine', label: 'ktLibScopeMine' },
]

const MATCH_KEYS: Readonly<Record<string, ShellKey>> = {
  vector: 'ktLibMatchVector',
  text: 'ktLibMatchText',
  hybrid: 'ktLibMatchHybrid',
}

export function LibraryView() {
  const { t } = useI18n()
  const { status } = useAccount()
  // The search is a component of its own, so signing out unmounts it and its query and results go
  // with it.
  if (!status.loggedIn) return <SignedOutView title={t('ktLibTitle')} icon={Library} hint={t('ktLibSignInHint')} />
  return <LibrarySearch />
}

function LibrarySearch() {
  const { t } = useI18n()
  const [query, setQuery] = useState('')
  const [scope, setScope] = useState<LibraryScope>('all')
  /** What was chosen for one search: the next begins with all. */
  const [chosen, setChosen] = useState<{ found?: Found; authority: string }>({ authority: 'all' })
  const { found, error, isBusy, searched, search } = useLibrarySearch()
  const issue = libraryQueryIssue(query)
  // The button is only `aria-disabled`, which does not keep a form from being submitted, so
  // `submit` checks this value again. An empty query also switches it off, but only a short one
  // gets a note: " pe " counts as two characters.
  const isOff = isBusy || issue !== undefined
  const authorities = libraryAuthorities(found?.hits ?? [])
  // Compared by identity: each successful search makes a new `Found`, so a choice made for an
  // earlier one no longer counts and the filter falls back to all, without an effect to reset it.
  const authority = chosen.found === found ? chosen.authority : 'all'

  const submit = (event: FormEvent): void => {
    event.preventDefault()
    if (!isOff) void search(query, scope)
  }
  const pickScope = (picked: LibraryScope): void => {
    // Refusing a change while busy keeps the chip in step with the request under way.
    if (isBusy || picked === scope) return
    setScope(picked)
    // Searches for the last query that succeeded, not for what the field holds now: after
    // "penalty" was found and "rent" typed, another scope still asks for "penalty". Before the
    // first success `searched` is empty and `search` returns at once, so only the chip changes.
    // `picked` is passed on because `scope` keeps its old value until the next rendering.
    void search(searched, picked)
  }
  return (
    <PageView title={t('ktLibTitle')} subtitle={t('ktLibSubtitle')} isBusy={isBusy}>
      <form className="library-search" role="search" onSubmit={submit}>
        <SearchField
          aria-label={t('ktLibSearch')}
          placeholder={t('ktLibSearch')}
          aria-describedby="library-note"
          maxLength={KESTRO_INPUT_MAX.libraryQuery}
          autoFocus
          readOnly={isBusy}
          value={query}
          onChange={event => setQuery(event.target.value)}
        />
        <Button look="primary" type="submit" aria-disabled={isOff}>
          {isBusy && <Spinner />}
          {t(isBusy ? 'ktLibSearching' : 'ktLibSearchAction')}
        </Button>
        {authorities.length > 1 && (
          <Dropdown
            ariaLabel={t('ktLibAuthorityAll')}
            value={authority}
            options={[{ value: 'all', label: t('ktLibAuthorityAll') }, ...authorities.map(name => ({ value: name, label: name }))]}
            onPick={picked => setChosen({ found, authority: picked })}
          />
        )}
        <p id="library-note">{issue === 'short' && t('ktLibQueryShort')}</p>
      </form>
      <Chips
        label={t('ktLibScopeLabel')}
        value={scope}
        options={SCOPES.map(({ value, label }) => ({ value, label: t(label) }))}
        onPick={pickScope}
      />
      {error && <Notice tone="alert">{t(error)}</Notice>}
      {isBusy && (
        <p className="section-wait" role="status">
          {t('ktLibSearching')}
        </p>
      )}
      {!isBusy && !error && !found && <EmptyBlock icon={Library} text={t('ktLibHint')} />}
      {!isBusy && found && <Results found={found} authority={authority} />}
    </PageView>
  )
}

function Results({ found: { hits, clauses }, authority }: { found: Found; authority: string }) {
  const { t } = useI18n()
  // The authority applies to documents alone, as clauses carry none. With one hit from Lisbon, one
  // from Porto and one clause the total is 3, and choosing Lisbon makes it 2.
  const shown = authority === 'all' ? hits : hits.filter(hit => hit.authority === authority)
  const total = shown.length + clauses.length
  if (total === 0) return <EmptyBlock icon={Library} text={t('ktLibNoMatches')} />
  return (
    <div className="library-results">
      <p role="status">{t('ktLibFound', { n: total })}</p>
      {shown.length > 0 && (
        <section aria-labelledby="library-documents">
          <h2 id="library-documents">{t('ktLibDocuments', { n: shown.length })}</h2>
          <Tiles>
            {shown.map((hit, index) => (
              <HitCard key={`${hit.documentId} ${index}`} hit={hit} />
            ))}
          </Tiles>
        </section>
      )}
      {clauses.length > 0 && (
        <section aria-labelledby="library-clauses">
          <h2 id="library-clauses">{t('ktLibClauses', { n: clauses.length })}</h2>
          <Tiles>
            {clauses.map((clause, index) => (
              <ClauseCard key={`${clause.id} ${index}`} clause={clause} />
            ))}
          </Tiles>
        </section>
      )}
    </div>
  )
}

/**
 * The service may leave fields empty, so an empty authority gives way to a general label and an
 * empty outcome is left out. A `matchType` that is unknown counts as a text match; `Object.hasOwn`
 * keeps a word such as "constructor" from finding something inherited.
 */
function HitCard({ hit }: { hit: LibraryHit }) {
  const { t, dateLocale } = useI18n()
  const { documentId, title, description, snippet, authority, outcome, matchType, score } = hit
  const relevance = t('ktLibRelevance', { score: scoreText(score, dateLocale) })
  return (
    <Tile
      kind={authority || t('ktLibKindDocument')}
      mark={t((Object.hasOwn(MATCH_KEYS, matchType) && MATCH_KEYS[matchType]) || 'ktLibMatchText')}
      title={title}
      text={description}
      quotation={snippet}
      facts={outcome ? `${t('ktLibCaseResult', { result: outcome })} · ${relevance}` : relevance}
      tip={t('ktLibOpenHint')}
      onOpen={() => void kestroDocs.openLibraryDocument(documentId)}
    />
  )
}

/**
 * Opens the whole document that holds the clause, by `documentId`; the clause's own id serves only
 * for the list key.
 */
function ClauseCard({ clause: { documentId, clauseType, content, similarity } }: { clause: LibraryClause }) {
  const { t, dateLocale } = useI18n()
  return (
    <Tile
      kind={clauseType || t('ktLibKindClause')}
      quotation={content}
      facts={t('ktLibSimilarity', { score: scoreText(similarity, dateLocale) })}
      tip={t('ktLibOpenHint')}
      onOpen={() => void kestroDocs.openLibraryDocument(documentId)}
    />
  )
}
