/** Tests expect English texts, whatever the language of this machine. */
import { loadL, setTr } from '../src/l10n/locales'

setTr(await loadL('en'))
