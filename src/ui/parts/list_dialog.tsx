/** A dialog with a fetched list of any length, such as bans, pins or a log. */
import type { ReactElement, ReactNode } from 'react'
import { Virtualizer } from 'virtua'
import type { Fetched } from '../../toolkit/fetched'
import { AppDialog, type AppDialogProps } from './app_dialog'
import style from './list_dialog.module.css'
import { WhenFetched } from './when_fetched'

interface ListDialogProps<T> extends Omit<AppDialogProps, 'children'> {
  readonly fetched: Fetched<readonly T[]>
  /** Shown if the list is empty. */
  readonly empty?: string
  /** Stays above the list, such as an explanation or a search field. */
  readonly above?: ReactNode
  /** Draws a row. If rows can be added or removed, its `key` has to identify it. */
  readonly children: (item: T) => ReactElement
}

export const ListDialog = <T,>({ fetched, empty, above, children, ...frame }: ListDialogProps<T>) => (
  <AppDialog width={520} height={480} {...frame}>
    {above}
    <WhenFetched fetched={fetched} empty={empty}>
      {(items) => (
        <div className={style.rows}>
          <Virtualizer as="ul" item="li" data={items}>
            {children}
          </Virtualizer>
        </div>
      )}
    </WhenFetched>
  </AppDialog>
)
