// The home screen: the sidebar, and beside it the recent or starred files, the files of a local project, or a section's screen.
// It lives as long as the page; an editor's tab only hides it.

import { FileText, FolderOpen, Star } from 'lucide-react'
import { useCallback, useEffect, useMemo, useState, type ReactNode } from 'react'
import type { EditorModule } from '../../../common'
import type { RecentEntry } from '../../../main/shell/channels'
import { useI18n } from '../../strings'
import { Spinner, TabList } from '../../ui'
import { DeleteDialog } from './DeleteDialog'
import { DropOverlay } from './DropOverlay'
import { fileCommands } from './file-commands'
import { FileMenu } from './FileMenu'
import type { RowHandlers } from './FileRow'
import { FileTable } from './FileTable'
import { fileCount } from './file-texts'
import { Greeting } from './Greeting'
import { ProjectPanel } from './ProjectPanel'
import { QuickCards } from './QuickCards'
import { FILTERS, SECTIONS, type TypeFilter } from './sections'
import { SelectionBar } from './SelectionBar'
import { Sidebar } from './Sidebar'
import { useFileList, type FileOrder } from './use-file-list'
import { useProjectFiles, useProjects } from './use-projects'
import './home.css'

const NOTHING: ReadonlySet<string> = new Set()

interface OpenMenu {
  entry: RecentEntry
  anchor: Element
  at?: { x: number; y: number }
}

export function Home({ creates }: { creates: readonly EditorModule[] }) {
  const { t } = useI18n()
  const [sectionId, setSectionId] = useState('recent')
  const [projectId, setProjectId] = useState<string>()
  const [filter, setFilter] = useState<TypeFilter>('all')
  const [order, setOrder] = useState<FileOrder>('recent')
  const [selected, setSelected] = useState(NOTHING)
  const [menu, setMenu] = useState<OpenMenu>()
  const [renamingPath, setRenamingPath] = useState<string>()
  const [deleting, setDeleting] = useState<readonly string[]>()
  const [version, setVersion] = useState(0)
  const refresh = useCallback(() => setVersion(known => known + 1), [])
  useEffect(() => {
    window.addEventListener('focus', refresh)
    return () => window.removeEventListener('focus', refresh)
  }, [refresh])

  const isStarred = sectionId === 'starred'
  const list = useFileList(isStarred ? 'starred' : 'recent', filter, order, version)
  const projects = useProjects(version)
  const projectFiles = useProjectFiles(projectId, version)
  const project = projects.find(({ id }) => id === projectId)
  const commands = useMemo(() => fileCommands(refresh, t), [refresh, t])

  /** Whatever else is shown next has nothing selected and no menu open. */
  const go = (change: () => void): void => {
    change()
    setSelected(NOTHING)
    setMenu(undefined)
  }
  const handlers = useMemo<RowHandlers>(
    () => ({
      open: commands.open,
      toggleStar: commands.toggleStar,
      select: (path, isSelected) =>
        setSelected(known => new Set(isSelected ? [...known, path] : [...known].filter(other => other !== path))),
      openMenu: (entry, anchor, at) => setMenu(known => (known?.entry.path === entry.path && !at ? undefined : { entry, anchor, at })),
      endRename: (entry, base) => {
        setRenamingPath(undefined)
        if (base !== undefined) commands.rename(entry, base)
      },
    }),
    [commands],
  )
  const removeFromList = (paths: readonly string[]): void => {
    setSelected(NOTHING)
    commands.removeFromList(paths)
  }
  const move = (paths: readonly string[], targetId: string): void => {
    setSelected(NOTHING)
    projectFiles.drop(paths)
    commands.move(paths, targetId)
  }

  const newestFirst = projectId === undefined ? list.entries : projectFiles.entries
  const entries = order === 'oldest' ? newestFirst?.toReversed() : newestFirst
  const selectedPaths = (entries ?? []).map(entry => entry.path).filter(path => selected.has(path))
  const otherProjects = projects.filter(({ id }) => id !== projectId)
  const selectionBar = selectedPaths.length > 0 && (
    <SelectionBar
      count={selectedPaths.length}
      onRemove={projectId === undefined ? () => removeFromList(selectedPaths) : undefined}
      move={projectId === undefined ? undefined : { targets: otherProjects, onMove: targetId => move(selectedPaths, targetId) }}
      onDelete={() => setDeleting(selectedPaths)}
      onCancel={() => setSelected(NOTHING)}
    />
  )
  const table = (label: string, loadMore?: () => void): ReactNode => (
    <FileTable
      label={label}
      entries={entries!}
      selected={selected}
      onSelectAll={isSelected => setSelected(isSelected ? new Set(entries!.map(entry => entry.path)) : NOTHING)}
      order={order}
      onOrder={setOrder}
      renamingPath={renamingPath}
      menuPath={menu?.entry.path}
      handlers={handlers}
      loadMore={loadMore}
    />
  )

  const projectContent = (): ReactNode => (
    <>
      <h1 className="home-heading">{t('secQuickStart')}</h1>
      <QuickCards creates={creates} projectId={projectId} />
      <section className="home-files" aria-label={t('ktFolderFiles')}>
        <div className="home-tools">
          <FilesHeading title={t('ktFolderFiles')} count={entries?.length} />
          {selectionBar}
        </div>
        {!entries ? (
          <Loading />
        ) : entries.length > 0 ? (
          table(t('ktFolderFiles'))
        ) : (
          <Empty icon={<FolderOpen />}>{t('projEmptyHint')}</Empty>
        )}
      </section>
    </>
  )

  const listContent = (): ReactNode => {
    const title = t(isStarred ? 'secStarred' : 'secRecent')
    const isFiltered = filter !== 'all' && list.totalAll > 0
    return (
      <>
        <Greeting />
        <section aria-label={t('secQuickStart')}>
          <QuickCards creates={creates} />
        </section>
        <section className="home-files" aria-label={title}>
          <div className="home-tools">
            <FilesHeading title={title} count={list.entries && list.total} />
            {selectionBar || (
              <TabList
                label={t('filterAria')}
                tabs={FILTERS.map(({ id, label }) => ({ id, label: t(label) }))}
                selected={filter}
                onSelect={id => go(() => setFilter(id))}
              />
            )}
          </div>
          {!entries ? (
            <Loading />
          ) : entries.length > 0 ? (
            table(title, list.hasMore ? list.loadMore : undefined)
          ) : (
            <Empty icon={isStarred ? <Star /> : <FileText />}>
              {t(isFiltered ? 'emptyFiltered' : isStarred ? 'emptyStarred' : 'emptyRecent')}
            </Empty>
          )}
        </section>
      </>
    )
  }

  const Screen = SECTIONS.find(({ id }) => id === sectionId)?.screen
  return (
    <div className="home">
      <Sidebar
        currentId={projectId === undefined ? sectionId : undefined}
        counts={list.counts}
        onOpen={id =>
          go(() => {
            setSectionId(id)
            setProjectId(undefined)
          })
        }
      >
        <ProjectPanel projects={projects} selectedId={projectId} onSelect={id => go(() => setProjectId(id))} onRefresh={refresh} />
      </Sidebar>
      <div className="home-content">
        <div className="home-column">{projectId !== undefined ? project && projectContent() : Screen ? <Screen /> : listContent()}</div>
      </div>
      {menu && (
        <FileMenu
          key={menu.entry.path}
          path={menu.entry.path}
          anchor={menu.anchor}
          at={menu.at}
          commands={commands}
          targets={otherProjects}
          offersRemoval={projectId === undefined && selectedPaths.length === 0}
          onRename={() => setRenamingPath(menu.entry.path)}
          onMove={targetId => move([menu.entry.path], targetId)}
          onDelete={() => setDeleting([menu.entry.path])}
          onClose={() => setMenu(undefined)}
        />
      )}
      {deleting && (
        <DeleteDialog
          paths={deleting}
          onCancel={() => setDeleting(undefined)}
          onDelete={() => {
            setDeleting(undefined)
            setSelected(NOTHING)
            commands.moveToTrash(deleting)
          }}
        />
      )}
      <DropOverlay />
    </div>
  )
}

function FilesHeading({ title, count }: { title: string; count?: number }) {
  const { t } = useI18n()
  return (
    <h2 className="home-heading">
      {title} {count !== undefined && <span>{fileCount(t, count)}</span>}
    </h2>
  )
}

/** Shows itself only when an answer takes long. */
function Loading() {
  return (
    <div className="home-loading">
      <Spinner />
    </div>
  )
}

function Empty({ icon, children }: { icon: ReactNode; children: ReactNode }) {
  return (
    <div className="home-empty">
      <span aria-hidden>{icon}</span>
      <p>{children}</p>
    </div>
  )
}
