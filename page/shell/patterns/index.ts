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
export { Bars, Card, DataTable, Pair, Pairs } from './cards'
export { FormField } from './FormField'
export { Toasts, showToast } from './toasts'
