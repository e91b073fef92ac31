export { Badge, EmptyBlock, Notice, SearchField, SectionView, SignedOutView, type SectionViewProps } from './SectionView'
export { Toasts, showToast } from './toasts'
