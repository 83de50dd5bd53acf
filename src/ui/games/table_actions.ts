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
  /** The name of the table's channel. Tables that run on another computer don't send it. */
  readonly roomTitle?: string
  /** Shown first in the header, for example the button that opens the channel list. */
  readonly leading?: ReactNode
}

export interface TableProps {
  readonly view: TableView
  readonly actions: TableActions
}

/**
 * Asks the table for a move or another change. The result arrives as the table's next view, a refusal as a notice. `seq` tells
 * the table which view the person has seen.
 */
export const sendIntent = ({ controller }: TableActions, { key, seq }: TableView, intent: GameIntent) =>
  controller.act(key, intent, seq)
