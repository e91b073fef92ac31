// The menu of one file.

import {
  CloudUpload,
  Copy,
  CopyPlus,
  ExternalLink,
  Folder,
  FolderInput,
  FolderOpen,
  GitCompareArrows,
  ListX,
  Pencil,
  Trash2,
} from 'lucide-react'
import type { ProjectSummary } from '../../../main/projects/channels'
import { useI18n } from '../strings'
import { Menu, MenuItem, MenuLine, Submenu } from '../../ui'
import { isWordDocument } from './file-texts'
import type { FileCommands } from './file-commands'

export interface FileMenuProps {
  path: string
  anchor: Element
  /**
   * A point on the page, as after a right click. With it the menu starts right there, without a
   * gap; without it the menu lines up with the end of the anchor, 6 px away.
   */
  at?: { x: number; y: number }
  commands: FileCommands
  /** Where the file can be moved. */
  targets: readonly ProjectSummary[]
  /** The lists' own menus also take files off the list; a selection has these commands in its bar. */
  offersRemoval: boolean
  /** Only for a user who has signed in to the service. */
  onSendToService?: () => void
  onRename: () => void
  /**
   * Gets only the id of the chosen project; the caller has to know which file the menu belongs to.
   */
  onMove: (projectId: string) => void
  /**
   * Reached only when `offersRemoval` is set, as its item is not drawn otherwise.
   */
  onDelete: () => void
  onClose: () => void
}

/**
 * What needs only the path goes straight to `commands`; renaming, moving, deleting and sending go
 * back to the caller through callbacks. Items that cannot apply are left out, not disabled:
 * comparing needs a Word document, sending needs its callback, and moving needs at least one
 * target, so that no empty submenu appears. `compare` and `removeFromList` take lists, which is
 * why the one path is wrapped in an array.
 */
export function FileMenu(props: FileMenuProps) {
  const { path, anchor, at, commands, targets, offersRemoval, onSendToService, onRename, onMove, onDelete, onClose } = props
  const { t } = useI18n()
  return (
    <Menu anchor={anchor} at={at} align={at ? 'start' : 'end'} gapPx={at ? 0 : 6} label={t('moreActions')} onClose={onClose}>
      <MenuItem icon={<ExternalLink />} onPick={() => commands.open(path)}>
        {t('open')}
      </MenuItem>
      <MenuItem icon={<FolderOpen />} onPick={() => commands.reveal(path)}>
        {t('revealInFolder')}
      </MenuItem>
      <MenuItem icon={<Copy />} onPick={() => commands.copyPath(path)}>
        {t('copyPath')}
      </MenuItem>
      {isWordDocument(path) && (
        <MenuItem icon={<GitCompareArrows />} onPick={() => commands.compare([path])}>
          {t('compareRevisions')}
        </MenuItem>
      )}
      {onSendToService && (
        <MenuItem icon={<CloudUpload />} onPick={onSendToService}>
          {t('ktDocsSaveToCloud')}
        </MenuItem>
      )}
      {targets.length > 0 && (
        <>
          <MenuLine />
          <Submenu icon={<FolderInput />} label={t('ktFolderMoveTo')}>
            <ProjectItems projects={targets} onPick={onMove} />
          </Submenu>
        </>
      )}
      <MenuLine />
      <MenuItem icon={<Pencil />} onPick={onRename}>
        {t('rename')}
      </MenuItem>
      <MenuItem icon={<CopyPlus />} onPick={() => commands.duplicate(path)}>
        {t('duplicate')}
      </MenuItem>
      {offersRemoval && (
        <>
          <MenuLine />
          <MenuItem icon={<ListX />} onPick={() => commands.removeFromList([path])}>
            {t('removeFromList')}
          </MenuItem>
          <MenuItem icon={<Trash2 />} tone="danger" onPick={onDelete}>
            {t('deleteFiles')}
          </MenuItem>
        </>
      )}
    </Menu>
  )
}

/**
 * Gives bare menu items without a menu around them, so it has to stand inside one, as in the
 * submenu above. The default project goes by a translated label instead of its stored name;
 * `onPick` gets the id in either case.
 */
export function ProjectItems({ projects, onPick }: { projects: readonly ProjectSummary[]; onPick: (projectId: string) => void }) {
  const { t } = useI18n()
  return projects.map(project => (
    <MenuItem key={project.id} icon={<Folder />} onPick={() => onPick(project.id)}>
      {project.isDefault ? t('ktFolderDefault') : project.name}
    </MenuItem>
  ))
}
