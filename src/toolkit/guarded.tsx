/**
 * Catches errors while its content is drawn, and shows an error message in its place. Otherwise a single message or name that
 * can't be drawn would empty the whole window.
 */
import { Component, type ReactNode } from 'react'
import { errorText } from '../l10n/errors'
import { tr } from '../l10n/locales'

interface GuardedProps {
  readonly instead?: (error: unknown) => ReactNode
  readonly children: ReactNode
}

interface GuardedState {
  readonly failure?: { readonly error: unknown }
}

const shortMessage = (error: unknown) => <p role="alert">{tr.somethingWentWrong(errorText(error))}</p>

export class Guarded extends Component<GuardedProps, GuardedState> {
  override state: GuardedState = {}

  static getDerivedStateFromError(error: unknown): GuardedState {
    return { failure: { error } }
  }

  override render() {
    const { instead = shortMessage, children } = this.props
    const { failure } = this.state
    return failure ? instead(failure.error) : children
  }
}
