/** Shows whether the person has compared safety codes with somebody. */
import VerifiedIcon from '@mui/icons-material/GppGoodRounded'
import ChangedIcon from '@mui/icons-material/RemoveModeratorOutlined'
import ShieldIcon from '@mui/icons-material/ShieldOutlined'
import type { Verification } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import style from './verified_badge.module.css'

interface VerifiedProps {
  readonly state: Verification
}

/**
 * One entry for each `Verification` value, shared with the conversation header. `word` is a
 * function so that the text is looked up when drawn, in the language passed in.
 */
export const verificationMarks = {
  verified: { Icon: VerifiedIcon, word: (l: L) => l.verifyVerified },
  changed: { Icon: ChangedIcon, word: (l: L) => l.verifyKeyChanged },
  no: { Icon: ShieldIcon, word: (l: L) => l.verifyNotVerified },
}

/**
 * Draws all three states, even 'no'. The state is also the class name in the style module, so a
 * new state needs an entry above and a class there.
 */
export const VerificationLabel = ({ state }: VerifiedProps) => {
  const { Icon, word } = verificationMarks[state]
  return (
    <p data-key="verify-state" className={`${style.state} ${style[state]}`}>
      <Icon fontSize="small" />
      {word(useL())}
    </p>
  )
}

/** For profile cards: shows nothing if the codes were never compared. */
export const VerifiedBadge = ({ state }: VerifiedProps) => state !== 'no' && <VerificationLabel state={state} />
