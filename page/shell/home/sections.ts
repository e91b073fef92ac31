// What the home screen offers, as tables: a section, a card or a filter appears by a row of its own.

import { Archive, BookMarked, BuildingComplex, Clock3, FileText, Library, Star, type LucideIcon } from 'lucide-react'
import { lazy, type ComponentType } from 'react'
import type { HomeApi } from '../../../bridge'
import type { ShellKey } from '../strings'
import { DocumentsView, ProjectsView } from '../cloud'
import { LibraryView } from '../library'
import { PlaybooksView } from '../playbooks'

export type ListId = 'recent' | 'starred'

export interface ScreenProps {
  /** What the section shows first, such as a project. */
  openUuid?: string
}

export interface Section {
  id: string
  title: ShellKey
  icon: LucideIcon
  /** What fills the content area. The two lists of files have none: they share the home screen's own. */
  screen?: ComponentType<ScreenProps>
}

/** Loaded when it is first opened. */
const CounterpartiesView = lazy(async () => ({ default: (await import('../registry')).CounterpartiesView }))

/** The sidebar's entries in their order. */
export const SECTIONS: readonly Section[] = [
  { id: 'recent', title: 'navRecent', icon: Clock3 },
  { id: 'starred', title: 'navStarred', icon: Star },
  { id: 'documents', title: 'ktDocsNav', icon: FileText, screen: DocumentsView },
  { id: 'projects', title: 'ktProjectsNav', icon: Archive, screen: ProjectsView },
  { id: 'counterparties', title: 'ktCpNav', icon: BuildingComplex, screen: CounterpartiesView },
  { id: 'playbooks', title: 'ktPbNav', icon: BookMarked, screen: PlaybooksView },
  { id: 'library', title: 'ktLibNav', icon: Library, screen: LibraryView },
]

export interface NewDocumentCard {
  ext: string
  title: ShellKey
  create: keyof HomeApi & `new${string}`
}

/** Cards are shown for the editors that can begin a new document in this build. */
export const NEW_DOCUMENT_CARDS: readonly NewDocumentCard[] = [
  { ext: 'docx', title: 'newDoc', create: 'newDoc' },
  { ext: 'xlsx', title: 'newSheet', create: 'newSheet' },
  { ext: 'pptx', title: 'newSlide', create: 'newSlide' },
  { ext: 'md', title: 'newMarkdown', create: 'newMarkdown' },
  { ext: 'pdf', title: 'newPdf', create: 'newPdf' },
]

export const OPEN_LOCAL_EXTENSIONS = '.docx / .xlsx / .xlsm / .xls / .csv / .pptx / .pdf / .md'

export type TypeId = 'all' | 'docx' | 'xlsx' | 'pptx' | 'pdf' | 'md'

export const FILTERS: readonly { id: TypeId; label: ShellKey }[] = [
  { id: 'all', label: 'filterAll' },
  { id: 'docx', label: 'filterDocs' },
  { id: 'xlsx', label: 'filterSheets' },
  { id: 'pptx', label: 'filterSlides' },
  { id: 'pdf', label: 'filterPdf' },
  { id: 'md', label: 'filterMd' },
]
