import './rows.css'

export {
  BackButton,
  Badge,
  EmptyBlock,
  Notice,
  PageView,
  SearchField,
  SectionView,
  SignedOutView,
  type PageViewProps,
  type SectionViewProps,
  type Tone,
} from './SectionView'
export { ActionLine, Bars, Card, CardPart, DataTable, Pair, Pairs } from './cards'
export { formatDate } from './dates'
export { FormField, type FieldControl } from './FormField'
export { formatSize } from './sizes'
export { Tile, Tiles } from './tiles'
export { useFocusOnReturn } from './use-focus-on-return'
export { useGrowingList } from './use-growing-list'
export { Toasts, showToast } from './toasts'
