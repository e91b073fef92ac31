// The local projects in the sidebar, which the screen calls folders: choosing, creating, renaming and deleting them.

import { CloudUpload, Ellipsis, Folder, FolderOpen, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState, type KeyboardEvent } from 'react'
import { failureText } from '../../strings'
import type { ProjectSummary } from '../../../main/projects/channels'
import { useI18n } from '../strings'
import { ConfirmDialog, IconButton, MenuButton, MenuItem, MenuLine, showMessage } from '../../ui'
import { NameField } from './NameField'
import '../side-entry.css'
import './project-panel.css'

/**
 * The projects and the choice among them belong to the parent; the panel itself remembers only
 * which field or dialog is open.
 */
export interface ProjectPanelProps {
  /** In the store's order, the default project first. */
  projects: readonly ProjectSummary[]
  /**
   * Undefined while no project is shown; then no entry is pressed.
   */
  selectedId?: string
  /**
   * Undefined gives up the choice, either by choosing the selected project again or by deleting
   * it.
   */
  onSelect: (id: string | undefined) => void
  /**
   * Called after each change that succeeded. The list is a prop, so without this call a new,
   * renamed or deleted project would not show here.
   */
  onRefresh: () => void
  /** Into a project of the service. */
  onSend: (project: { id: string; name: string }) => void
}

/**
 * Renaming and deleting are remembered as a single id each, so at most one name field stands in
 * the list and one question is open. An id also still fits after a refresh has replaced the
 * project objects.
 */
export function ProjectPanel({ projects, selectedId, onSelect, onRefresh, onSend }: ProjectPanelProps) {
  const { t } = useI18n()
  const [isCreating, setCreating] = useState(false)
  const [renamingId, setRenamingId] = useState<string>()
  const [deletingId, setDeletingId] = useState<string>()

  // Creating, renaming and deleting all pass through here. A failure becomes a message and skips
  // the refresh; since it is caught, callers can drop the promise with `void`.
  const run = async (work: Promise<unknown>): Promise<void> => {
    try {
      await work
      onRefresh()
    } catch (error) {
      showMessage(failureText(error))
    }
  }
  // The field goes away before the store answers. Undefined after Escape and an empty name after
  // only blanks both count as giving up, so nothing is created.
  const create = (name: string | undefined): void => {
    setCreating(false)
    if (name) void run(ruVadazeProject.createProject(name))
  }
  const rename = (id: string, name: string | undefined): void => {
    setRenamingId(undefined)
    if (name) void run(ruVadazeProject.renameProject(id, name))
  }
  // The order matters: the choice is given up only once the deletion has succeeded, and `run`
  // refreshes after that. A failed deletion is thrown on to `run` and leaves the project selected.
  const remove = async (id: string): Promise<void> => {
    await ruVadazeProject.deleteProject(id)
    if (id === selectedId) onSelect(undefined)
  }
  // The first line of the text is the dialog's title, the rest its body: `A\nB\nC` gives `A` and
  // `B\nC`. `split` returns at least one piece, hence the `!` at the title.
  const [deleteTitle, ...deleteText] = t('ktFolderDeleteConfirm').split('\n')

  return (
    <section className="project-panel" aria-label={t('ktFolders')}>
      <div className="project-head">
        <h2>{t('ktFolders')}</h2>
        <IconButton size="small" icon={<Plus />} label={t('ktFolderNew')} onClick={() => setCreating(true)} />
      </div>
      {isCreating && <NameField label={t('projectName')} placeholder={t('projectName')} onEnd={create} />}
      <ul>
        {projects.map(({ id, name: storedName, fileCount, isDefault }) => {
          // The default project goes by its translated name and its stored one is ignored, also in
          // the menu's label and in what `onSend` gets.
          const name = isDefault ? t('ktFolderDefault') : storedName
          const isSelected = id === selectedId
          // A toggle: choosing the selected project again closes it.
          const choose = (): void => onSelect(isSelected ? undefined : id)
          // A `div` with the role of a button gets no clicks from the keyboard, so Enter and Space
          // are handled here; `preventDefault` keeps Space from scrolling. Keys typed while
          // renaming do not arrive, because `NameField` stops them.
          const onKeyDown = (event: KeyboardEvent): void => {
            if (event.key !== 'Enter' && event.key !== ' ') return
            event.preventDefault()
            choose()
          }
          // The menu stands beside the entry, not inside it, so a click on it does not bubble up
          // to `choose`. The default project can be sent but neither renamed nor deleted.
          return (
            <li key={id} className="project">
              <div className="side-entry" role="button" tabIndex={0} aria-pressed={isSelected} onClick={choose} onKeyDown={onKeyDown}>
                {isSelected ? <FolderOpen aria-hidden /> : <Folder aria-hidden />}
                {id === renamingId ? (
                  <NameField label={t('rename')} initial={name} onEnd={newName => rename(id, newName)} />
                ) : (
                  <span className="side-text" dir="auto">
                    {name}
                  </span>
                )}
                <span className="side-count">{fileCount}</span>
              </div>
              <MenuButton
                button={<IconButton className="project-more" size="small" icon={<Ellipsis />} label={t('projMoreActions', { name })} />}
              >
                <MenuItem icon={<CloudUpload />} onPick={() => onSend({ id, name })}>
                  {t('ktSendFolder')}
                </MenuItem>
                {!isDefault && (
                  <>
                    <MenuLine />
                    <MenuItem icon={<Pencil />} onPick={() => setRenamingId(id)}>
                      {t('rename')}
                    </MenuItem>
                    <MenuItem icon={<Trash2 />} tone="danger" onPick={() => setDeletingId(id)}>
                      {t('ktFolderDelete')}
                    </MenuItem>
                  </>
                )}
              </MenuButton>
            </li>
          )
        })}
      </ul>
      {deletingId !== undefined && (
        <ConfirmDialog
          title={deleteTitle!}
          cancelLabel={t('cancel')}
          confirmLabel={t('delete')}
          isDangerous
          onCancel={() => setDeletingId(undefined)}
          onConfirm={() => {
            // Closes the dialog at once; `deletingId` keeps its value in this closure for the
            // deletion that follows.
            setDeletingId(undefined)
            void run(remove(deletingId))
          }}
        >
          {deleteText.join('\n')}
        </ConfirmDialog>
      )}
    </section>
  )
}
