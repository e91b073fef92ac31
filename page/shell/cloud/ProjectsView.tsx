// The user's matters at the service. One that is chosen shows its page in place of the list.

import { Archive, Folder, RefreshCw } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import type { ServiceProjectEntry, ServiceProjectPage } from '../../../main/service/records/projects'
import type { Texts } from '../../strings'
import { useI18n, type ShellKey } from '../strings'
import { Button } from '../../ui'
import { useAccount } from '../account/account'
import { EmptyBlock, formatDate, Notice, SectionView, SignedOutView } from '../patterns'
import { ProjectPage } from './ProjectPage'
import './projects.css'

/** `openUuid`: a project to begin with, as soon as a list holds it. */
export function ProjectsView({ openUuid }: { openUuid?: string }) {
  const { t } = useI18n()
  const { status } = useAccount()
  // Projects, and with it the list request, mounts only for a signed-in user. Signing out unmounts
  // it, so the next sign-in begins with a fresh list and reads `openUuid` again.
  if (!status.loggedIn) return <SignedOutView title={t('ktProjectsTitle')} icon={Archive} hint={t('ktProjectsSignInHint')} />
  return <Projects openUuid={openUuid} />
}

function Projects({ openUuid }: { openUuid?: string }) {
  const { t, dateLocale } = useI18n()
  const { page, isLoading, isUnreachable, load } = useProjectList()
  // `openUuid` is just the initial value: changing the prop while this stays mounted opens
  // nothing.
  const [wantedUuid, setWantedUuid] = useState(openUuid)
  const [leftUuid, setLeftUuid] = useState<string>()
  // The wanted project is looked up anew in each render. One that the kept list lacks opens once a
  // newer answer holds it, and an open one gives way to the list if an answer no longer has it.
  const project = page?.projects.find(({ uuid }) => uuid === wantedUuid)
  const leave = (): void => {
    // Remembered before the wish is cleared: the list mounts anew on the way back, and the row
    // with this uuid takes the focus through `autoFocus`.
    setLeftUuid(wantedUuid)
    setWantedUuid(undefined)
  }
  // A newer list brings a new entry object under the same key, so the open page keeps its state.
  if (project) return <ProjectPage key={project.uuid} entry={project} onBack={leave} />
  return (
    <SectionView
      title={t('ktProjectsTitle')}
      subtitle={t('ktProjectsSubtitle')}
      actions={
        <Button aria-disabled={isLoading} onClick={isLoading ? undefined : load}>
          <RefreshCw className={isLoading ? 'section-turning' : undefined} aria-hidden /> {t('ktProjectsRefresh')}
        </Button>
      }
      tools={
        <>
          {/* While the answer is on its way, nobody knows. */}
          {page?.syncedAt === 0 && !isLoading && <Notice tone="info">{t('ktProjectsOffline')}</Notice>}
          {isUnreachable && <Notice tone="alert">{t('ktErrNetwork')}</Notice>}
        </>
      }
    >
      {isLoading && !page && <p className="section-wait">{t('ktDocsDownloading')}</p>}
      {page?.projects.length === 0 && <EmptyBlock icon={Archive} text={t('ktProjectsEmpty')} />}
      <ul className="section-rows">
        {page?.projects.map(entry => (
          <li key={entry.uuid} className="section-row" data-opens="">
            <button
              type="button"
              className="section-row-target"
              autoFocus={entry.uuid === leftUuid}
              onClick={() => setWantedUuid(entry.uuid)}
            >
              <Folder className="project-picture" aria-hidden />
              <span className="section-row-text">
                <span className="section-row-name" dir="auto">
                  {entry.name}
                </span>
                <span className="section-row-details">{detailsOf(entry, t, dateLocale)}</span>
              </span>
            </button>
          </li>
        ))}
      </ul>
    </SectionView>
  )
}

export interface ProjectList {
  page?: ServiceProjectPage
  isLoading: boolean
  /** There is nothing to show, neither new nor kept. */
  isUnreachable: boolean
  load: () => void
}

/** What was seen last time is there at once; a request that fails leaves on show what is there. */
export function useProjectList(): ProjectList {
  const [page, setPage] = useState<ServiceProjectPage>()
  // True from the start, or the first render, which has no page yet, would count as unreachable.
  const [isLoading, setLoading] = useState(true)
  // Leaves `isLoading` to the caller and clears it after success and failure alike. The empty
  // dependency list keeps the function the same, so the effect below does not run again with each
  // render.
  const load = useCallback((): void => {
    kestroProjects
      .list()
      .then(
        answer => answer && setPage(answer),
        (error: unknown) => console.error('The projects of the service cannot be listed.', error),
      )
      .finally(() => setLoading(false))
  }, [])
  useEffect(() => {
    // Both requests run side by side. If the service answers first, `known ?? cached` keeps its
    // page from being replaced by the older one.
    kestroProjects.listCached().then(
      cached => cached && setPage(known => known ?? cached),
      (error: unknown) => console.error('The kept list of projects cannot be read.', error),
    )
    load()
  }, [load])
  return {
    page,
    isLoading,
    isUnreachable: !page && !isLoading,
    // The first load needs no `setLoading(true)`, a repeated one does. Presses during a load are
    // held back by the Refresh button, not here.
    load: () => {
      setLoading(true)
      load()
    },
  }
}

function detailsOf(
  { cmNumber, filesCount, chatsCount, updatedAt, ownerName }: ServiceProjectEntry,
  t: Texts<ShellKey>,
  dateLocale: string,
) {
  // `filter(Boolean)` drops a missing number or owner together with its separator, while a count
  // of 0 stays, as it is already a text by then.
  return [
    cmNumber,
    t('ktProjectFiles', { count: filesCount }),
    t('ktProjectChats', { count: chatsCount }),
    formatDate(updatedAt, dateLocale),
    ownerName && t('ktProjectOwner', { name: ownerName }),
  ]
    .filter(Boolean)
    .join(' · ')
}
