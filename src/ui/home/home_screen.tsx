/** The main screen. */
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import type { AccountView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { showNotice } from '../../toolkit/launchers'

interface HomeScreenProps {
  readonly account: AccountView
  readonly notice: string | undefined
  readonly onRemoved: () => void
  readonly onSignedOut: () => void
}

export const HomeScreen = observer(({ account, notice }: HomeScreenProps) => {
  const l = useL()
  useEffect(() => {
    if (notice !== undefined) showNotice(notice)
  }, [notice])
  return (
    <main data-key="home">
      <p>{account.name}</p>
      <p>{l.firstStepsCommunity}</p>
    </main>
  )
})
