/** Shows in the header of a conversation with one person whether the user has compared safety codes with them. */
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { useL } from '../../l10n/use_l'
import { Fetched } from '../../toolkit/fetched'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { verificationMarks } from './verified_badge'
import style from './verified_badge.module.css'

class PartnerVerifiedState extends ViewState {
  readonly info = new Fetched(() => core.verifyInfo({ userId: this.userId }))

  constructor(private readonly userId: string) {
    super()
  }

  override start() {
    this.info.refresh()
    this.own(onCoreEvent('profile', () => this.info.refresh()))
  }
}

/** Draw it with the person's id as its key. */
export const PartnerVerified = observer(({ userId }: { readonly userId: string }) => {
  const { verification = 'no' } = useViewState(() => new PartnerVerifiedState(userId)).info.value ?? {}
  const l = useL()
  if (verification === 'no') return null
  const { Icon, word } = verificationMarks[verification]
  return (
    <span
      role="img"
      data-key="partner-verified"
      aria-label={word(l)}
      data-tip={word(l)}
      className={style[verification]}
    >
      <Icon sx={{ display: 'block', fontSize: '1.125rem' }} />
    </span>
  )
})
