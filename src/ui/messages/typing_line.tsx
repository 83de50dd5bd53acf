/** Says who is typing. The line keeps its height while nobody is, so that the messages above it don't move. */
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import style from './typing_line.module.css'

const typingText = (l: L, names: readonly string[]) => {
  const [name1 = '', name2 = '', name3 = ''] = names
  switch (names.length) {
    case 1:
      return l.typingOne(name1)
    case 2:
      return l.typingTwo({ name1, name2 })
    case 3:
      return l.typingThree({ name1, name2, name3 })
    default:
      return l.typingSeveral
  }
}

export const TypingLine = ({ names }: { readonly names: readonly string[] }) => {
  const l = useL()
  return (
    <div data-key="typing-line" className={style.line}>
      {names.length > 0 && (
        <>
          <span className={style.dots} aria-hidden="true">
            <i />
            <i />
            <i />
          </span>
          <span className={style.text}>{typingText(l, names)}</span>
        </>
      )}
    </div>
  )
}
