// What the introduction shows, slide by slide.

import {
  Briefcase,
  Calculator,
  FilePen,
  Files,
  GitCompareArrows,
  Layers,
  LibraryBig,
  ListChecks,
  ShieldCheck,
  Users,
  type LucideIcon,
} from 'lucide-react'
import type { ShellKey } from '../strings'

/**
 * Holds keys instead of texts, so that a slide is translated when it is drawn and follows a change
 * of language.
 */
export interface Slide {
  /** The program's mark when there is none. */
  art?: LucideIcon
  /**
   * Must differ from slide to slide, because React tells the slides and their dots apart by it. It
   * also names the dialog.
   */
  title: ShellKey
  subtitle: ShellKey
  body?: ShellKey
  /**
   * May be left out; then a list appears only with the trust notice, which always comes last in
   * it.
   */
  features?: readonly Feature[]
  /** Ends with what becomes of the user's documents. */
  hasTrustNotice?: boolean
}

/**
 * One point of a slide's list. Its title must be unique within the slide, as React's key.
 */
interface Feature {
  icon: LucideIcon
  title: ShellKey
  description: ShellKey
}

/**
 * Shown in this order. The dots and the last slide's finishing button follow from the length, so a
 * slide can be added here alone. The first has no `art` and shows the program's mark.
 */
export const SLIDES: readonly Slide[] = [
  { title: 'onbTitle1', subtitle: 'ktOnbSubtitle1', body: 'ktOnbBody1' },
  {
    art: FilePen,
    title: 'ktOnbDraftTitle',
    subtitle: 'ktOnbDraftSubtitle',
    features: [
      { icon: Files, title: 'ktOnbFeatTemplates', description: 'ktOnbFeatTemplatesDesc' },
      { icon: Layers, title: 'ktOnbFeatDrafting', description: 'ktOnbFeatDraftingDesc' },
      { icon: LibraryBig, title: 'ktOnbFeatLibrary', description: 'ktOnbFeatLibraryDesc' },
    ],
  },
  {
    art: ShieldCheck,
    title: 'ktOnbReviewTitle',
    subtitle: 'ktOnbReviewSubtitle',
    features: [
      { icon: ListChecks, title: 'ktOnbFeatPlaybook', description: 'ktOnbFeatPlaybookDesc' },
      { icon: Users, title: 'ktOnbFeatCounterparty', description: 'ktOnbFeatCounterpartyDesc' },
      { icon: GitCompareArrows, title: 'compareRevisions', description: 'ktOnbFeatCompareDesc' },
      { icon: Calculator, title: 'ktOnbFeatCalcPt', description: 'ktOnbFeatCalcPtDesc' },
    ],
  },
  { art: Briefcase, title: 'ktOnbMattersTitle', subtitle: 'ktOnbMattersSubtitle', hasTrustNotice: true },
]
