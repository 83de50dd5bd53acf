/** A dialog around a fetched list, however long it is: bans, pins, a log. */
import type { ReactElement, ReactNode } from 'react'
import { Virtualizer } from 'virtua'
import type { Fetched } from '../../toolkit/fetched'
import { AppDialog, type AppDialogProps } from './app_dialog'
import style from './list_dialog.module.css'
import { WhenFetched } from './when_fetched'

interface ListDialogProps<T> extends Omit<AppDialogProps, 'children'> {
  readonly fetched: Fetched<readonly T[]>
  /** What an empty list says. */
  readonly empty?: string
  /** Stays above the list: an explanation, a field to search with. */
  readonly above?: ReactNode
  /** Draws a row; its `key` says which one it is, where others may come or go. */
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
