// A page that cannot be drawn, as with a document that nobody foresaw, says so. Without this it would be empty.

import { Component, type ReactNode } from 'react'
import { failureText } from '../../page/strings'
import { OpeningFrame } from './OpeningFrame'

export class PageBoundary extends Component<{ children: ReactNode }, { failure?: string }> {
  static getDerivedStateFromError(error: unknown): { failure: string } {
    return { failure: failureText(error) }
  }

  override state: { failure?: string } = {}

  override render(): ReactNode {
    const { failure } = this.state
    return failure === undefined ? this.props.children : <OpeningFrame hasFailed reason={failure} />
  }
}
