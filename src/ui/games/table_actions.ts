/** What the screens of all tables get, and the function through which they act. */
import type { ReactNode } from 'react'
import type { GameController } from '../../games/model/controller'
import type { GameIntent } from '../../games/model/intents'
import type { TableView } from '../../games/model/table_view'

export interface TableActions {
  readonly controller: GameController
  leave(): Promise<void>
  /** Shows a short notice. */
  say(text: string): void
  /** The room's name, for tables that don't know it. */
  readonly roomTitle?: string
  /** Shown first in the header, for example the button that opens the channel list. */
  readonly leading?: ReactNode
}

export interface TableProps {
  readonly view: TableView
  readonly actions: TableActions
}

/** The result arrives as the next view of the table, a refusal as a notice. */
export const sendIntent = ({ controller }: TableActions, { key, seq }: TableView, intent: GameIntent) =>
  controller.act(key, intent, seq)
