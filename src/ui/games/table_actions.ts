/** What the owner of a table's screen hands it, and the one way in which screens act. */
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
  /** Stands first in the header: the way to what lies beside the table. */
  readonly leading?: ReactNode
}

/** What every table's view is given. */
export interface TableProps {
  readonly view: TableView
  readonly actions: TableActions
}

/** What comes of it arrives as the next view, a refusal as a notice. */
export const sendIntent = ({ controller }: TableActions, { key, seq }: TableView, intent: GameIntent) =>
  controller.act(key, intent, seq)
