// All playbooks that the user can see, narrowed by words, owner and kind of contract, and below them the latest reviews.

import { BookMarked, RefreshCw } from 'lucide-react'
import { memo, useDeferredValue, useMemo, useRef } from 'react'
import type { PlaybookReviewTask, PlaybookSummary } from '../../../main/service/records/playbooks'
import { useI18n, type ShellKey } from '../strings'
import { Button, Chips, Dropdown, Spinner } from '../../ui'
import { Badge, Bars, EmptyBlock, PageView, SearchField, Tile, Tiles, useFocusOnReturn } from '../patterns'
import { ALL_PLAYBOOKS, filterPlaybooks, type CatalogueFilter } from './catalogue-filter'
import type { DeskState, PlaybookDesk } from './playbook-desk'
import { PlaybookIssue } from './PlaybookIssue'
import { contractTypeLabel, scopeKeys, taskStatusKey } from './vocabulary'
import './playbook-list.css'

/**
 * The values go into `filter.scope` as they are; the labels are keys, translated only when the
 * chips are rendered.
 */
const SCOPES: readonly { value: string; label: ShellKey }[] = [
  { value: 'all', label: 'ktPbFilterAll' },
  { value: 'service', label: 'ktPbFilterService' },
  { value: 'organization', label: 'ktPbFilterOrganization' },
  { value: 'personal', label: 'ktPbFilterPersonal' },
]

export interface PlaybookListProps {
  desk: PlaybookDesk
  state: DeskState
  filter: CatalogueFilter
  /**
   * Takes the whole filter, not a change to it, so callers spread the current one and replace a
   * single part.
   */
  onFilter: (filter: CatalogueFilter) => void
  /** Which was open before. */
  focusedId: number | undefined
  onOpen: (id: number) => void
}

/**
 * `items` has four cases: null offers another try, undefined shows the catalogue with grey bars,
 * an empty list shows the empty block, and anything else the tiles. Reviews appear below in each
 * case. While busy, the refresh button is only `aria-disabled` and loses its handler, so it keeps
 * the keyboard focus, which a disabled button could lose.
 */
export function PlaybookList({ desk, state, filter, onFilter, focusedId, onOpen }: PlaybookListProps) {
  const { t } = useI18n()
  const { items, reviews, openingId, issue, isBusy } = state
  return (
    <PageView
      title={t('ktPbTitle')}
      subtitle={t('ktPbSubtitle')}
      isBusy={isBusy}
      actions={
        <>
          <Button aria-disabled={isBusy} onClick={isBusy ? undefined : () => void desk.reload()}>
            <RefreshCw className={isBusy ? 'section-turning' : undefined} aria-hidden /> {t('ktPbRefresh')}
          </Button>
          <Button look="primary" onClick={() => desk.startNew()}>
            {t('ktPbNew')}
          </Button>
        </>
      }
      notices={issue && <PlaybookIssue issue={issue} />}
    >
      {items === null && (
        <div>
          <Button onClick={() => void desk.reload()}>{t('ktRetry')}</Button>
        </div>
      )}
      {items?.length === 0 && <EmptyBlock icon={BookMarked} text={t('ktPbEmpty')} />}
      {items !== null && items?.length !== 0 && (
        <Catalogue items={items} filter={filter} onFilter={onFilter} focusedId={focusedId} openingId={openingId} onOpen={onOpen} />
      )}
      {reviews.length > 0 && <Reviews reviews={reviews} />}
    </PageView>
  )
}

interface CatalogueProps extends Pick<PlaybookListProps, 'filter' | 'onFilter' | 'focusedId' | 'onOpen'> {
  /** Nothing while they are on their way: what the user looks for can be typed already. */
  items: readonly PlaybookSummary[] | undefined
  openingId: number | undefined
}

/**
 * One shared array, so that `items` stays the same value between renders while loading. A new `[]`
 * each time would make both memos below run again on every render.
 */
const NONE: readonly PlaybookSummary[] = []

/**
 * Holds no filter of its own: the fields show `filter` and report changes through `onFilter`. The
 * tiles and the count follow the deferred copy, so for a moment they may lag behind what has been
 * typed.
 */
function Catalogue({ items: loaded, filter, onFilter, focusedId, openingId, onOpen }: CatalogueProps) {
  const { t, lang } = useI18n()
  const items = loaded ?? NONE
  // A long list never holds up the typing.
  const wanted = useDeferredValue(filter)
  const shown = useMemo(() => filterPlaybooks(items, wanted, t), [items, wanted, t])
  // Options come from all items, not from the shown ones, so picking a kind does not take the
  // others out of the menu. The set removes duplicates: five playbooks of two kinds give two
  // options. They are sorted by translated label, in the order of the page's language, and the
  // entry for all kinds is put in front afterwards.
  const types = useMemo(() => {
    const found = [...new Set(items.map(({ contractType }) => contractType))]
    const options = found.map(value => ({ value, label: contractTypeLabel(value, t) }))
    return options.toSorted((one, other) => one.label.localeCompare(other.label, lang))
  }, [items, t, lang])
  // Passed through `Tiles` to its `ul`, whose children are in the same order as `shown`; the index
  // below relies on that.
  const list = useRef<HTMLUListElement>(null)
  // The hook acts once, on the first index it gets, so it must get undefined until the items are
  // loaded. With 7 left and 3, 7, 9 shown, the index is 1. If 7 is gone or filtered out,
  // `findIndex` gives -1 and the hook takes the first tile. The search field has `autoFocus` only
  // when no playbook was left; otherwise it would hold the focus, and the hook moves it only from
  // the body.
  useFocusOnReturn(list, focusedId === undefined || !loaded ? undefined : shown.findIndex(({ id }) => id === focusedId))
  return (
    <section className="playbook-catalogue" aria-label={t('ktPbTitle')}>
      <div className="playbook-search">
        <SearchField
          aria-label={t('ktPbSearch')}
          placeholder={t('ktPbSearch')}
          autoFocus={focusedId === undefined}
          value={filter.query}
          onChange={event => onFilter({ ...filter, query: event.target.value })}
        />
        <Dropdown
          ariaLabel={t('ktPbTypeAll')}
          value={filter.contractType}
          options={[{ value: 'all', label: t('ktPbTypeAll') }, ...types]}
          onPick={contractType => onFilter({ ...filter, contractType })}
        />
      </div>
      <div className="playbook-search">
        <Chips
          label={t('ktPbFilterScopeLabel')}
          value={filter.scope}
          options={SCOPES.map(({ value, label }) => ({ value, label: t(label) }))}
          onPick={scope => onFilter({ ...filter, scope })}
        />
        <span className="playbook-count" role="status">
          {loaded && t('ktPbShown', { shown: shown.length, total: items.length })}
        </span>
      </div>
      {!loaded ? (
        <Bars lines={6} />
      ) : shown.length === 0 ? (
        <EmptyBlock icon={BookMarked} text={t('ktPbNoMatches')}>
          <Button onClick={() => onFilter(ALL_PLAYBOOKS)}>{t('ktPbClearFilters')}</Button>
        </EmptyBlock>
      ) : (
        <Tiles className="playbook-tiles" list={list}>
          {shown.map(item => (
            <PlaybookTile key={item.id} item={item} isOpening={item.id === openingId} onOpen={onOpen} />
          ))}
        </Tiles>
      )}
    </section>
  )
}

interface PlaybookTileProps {
  item: PlaybookSummary
  isOpening: boolean
  /**
   * Takes the id, so that all tiles can share one function and no closure per row is needed from
   * the list.
   */
  onOpen: (id: number) => void
}

/**
 * `memo` skips tiles whose props are unchanged: when `openingId` moves from one playbook to
 * another, only those two tiles get a new `isOpening`. This works only while the caller passes the
 * same `onOpen` from render to render; a new function each time would render every tile again.
 */
const PlaybookTile = memo(function PlaybookTile({ item, isOpening, onOpen }: PlaybookTileProps) {
  const { t } = useI18n()
  const { id, title, description, contractType, scope, sideLabel, rulesCount, source } = item
  // Missing parts become falsy and are filtered out before joining, so no separator is left over.
  // Without a side and a source, only the number of rules remains.
  const facts = [
    sideLabel && t('ktPbCardSide', { side: sideLabel }),
    t('ktPbRulesCount', { count: rulesCount }),
    source && t('ktPbBasedOn', { title: source.title, version: source.version }),
  ].filter(Boolean)
  // The spinner takes the place of the scope badge while the playbook opens. The outdated mark
  // needs a source whose current version is higher than the one this playbook is based on: 2
  // against a current 3 shows it, 3 against 3 does not.
  return (
    <Tile
      kind={contractTypeLabel(contractType, t)}
      mark={
        isOpening ? (
          <Spinner />
        ) : (
          <Badge tone={scope === 'organization' || scope === 'personal' ? 'busy' : 'muted'}>{t(scopeKeys(scope).short)}</Badge>
        )
      }
      title={title}
      text={description}
      isBusy={isOpening}
      onOpen={() => onOpen(id)}
      facts={
        <>
          {facts.join(' · ')}
          {source && source.currentVersion > source.version && (
            <>
              {' · '}
              <span className="playbook-outdated">{t('ktPbSourceOutdatedShort')}</span>
            </>
          )}
        </>
      }
    />
  )
})

/**
 * A review with a summary shows its scores: redlines and deviations only above zero, the `ok`
 * count even when it is 0. Without a summary the badge tells the task's status, in the `bad` tone
 * only for `failed`. An unnamed document is listed under the playbook's title. The heading's id is
 * fixed, so this section can stand only once in a page.
 */
function Reviews({ reviews }: { reviews: readonly PlaybookReviewTask[] }) {
  const { t } = useI18n()
  return (
    <section className="playbook-reviews" aria-labelledby="playbook-reviews">
      <h2 id="playbook-reviews">{t('ktPbReviews')}</h2>
      <ul className="section-rows">
        {reviews.map(({ id, documentName, playbookTitle, createdAt, status, summary }) => (
          <li key={id} className="section-row">
            <div className="section-row-text">
              <span className="section-row-name" dir="auto">
                {documentName || playbookTitle}
              </span>
              <span className="section-row-details">{[playbookTitle, whenText(createdAt)].filter(Boolean).join(' · ')}</span>
            </div>
            <div className="playbook-score">
              {summary ? (
                <>
                  {summary.redline > 0 && <Badge tone="bad">{t('ktPbScoreRedline', { n: summary.redline })}</Badge>}
                  {summary.deviation > 0 && <Badge tone="warn">{t('ktPbScoreDeviation', { n: summary.deviation })}</Badge>}
                  <Badge tone="ok">{t('ktPbScoreOk', { n: summary.ok })}</Badge>
                </>
              ) : (
                <Badge tone={status === 'failed' ? 'bad' : 'muted'}>{t(taskStatusKey(status))}</Badge>
              )}
            </div>
          </li>
        ))}
      </ul>
    </section>
  )
}

/** As the system writes dates, whatever the language of the page. */
function whenText(iso: string): string {
  // An unreadable date gives an empty string, which the caller filters out together with its
  // separator, instead of the words "Invalid Date".
  const date = new Date(iso)
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleString()
}
