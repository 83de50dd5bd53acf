/** Tests read English texts, whatever this machine speaks. */
import { loadL, setTr } from '../src/l10n/locales'

setTr(await loadL('en'))
