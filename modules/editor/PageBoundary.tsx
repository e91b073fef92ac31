// A page that cannot be drawn, as with a document that nobody foresaw, says so. Without this it would be empty. One that was drawn before
// loads again, and brings back what its host has kept of the unsaved work.

import { Component, type ReactNode } from 'react'
import { failureText } from '../../page/strings'
import { OpeningFrame } from './OpeningFrame'

export class PageBoundary extends Component<{ loadAgain: () => void; children: ReactNode }, { failure?: string }> {
  static getDerivedStateFromError(error: unknown): { failure: string } {
    return { failure: failureText(error) }
  }

  override state: { failure?: string } = {}

  override componentDidCatch(): void {
    this.props.loadAgain()
  }

  override render(): ReactNode {
    const { failure } = this.state
    return failure === undefined ? this.props.children : <OpeningFrame hasFailed reason={failure} />
  }
}
