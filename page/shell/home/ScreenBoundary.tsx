// A screen that cannot be drawn, as when the service answers in a form that nobody foresaw, says so in its own place. Without this
// the whole page would be empty.

import { TriangleAlert } from 'lucide-react'
import { Component, type ReactNode } from 'react'
import { useI18n } from '../strings'
import { Button } from '../../ui'
import { EmptyBlock } from '../patterns'

export class ScreenBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  static getDerivedStateFromError(): { hasFailed: boolean } {
    return { hasFailed: true }
  }

  override state = { hasFailed: false }

  override render(): ReactNode {
    return this.state.hasFailed ? <FailedScreen onRetry={() => this.setState({ hasFailed: false })} /> : this.props.children
  }
}

function FailedScreen({ onRetry }: { onRetry: () => void }) {
  const { t } = useI18n()
  return (
    <EmptyBlock icon={TriangleAlert} text={t('ktScreenFailed')}>
      <Button onClick={onRetry}>{t('ktRetry')}</Button>
    </EmptyBlock>
  )
}
