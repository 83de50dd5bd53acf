/** How a view gets its texts: `const l = useL()`. All views that use them are drawn again when the language changes. */
import { createContext, useContext } from 'react'
import type { L } from './gen/l'
import { tr } from './locales'

const Messages = createContext<L | undefined>(undefined)

export const MessagesProvider = Messages.Provider

export const useL = (): L => useContext(Messages) ?? tr
