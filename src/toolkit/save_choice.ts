/**
 * Stores a setting that a person has chosen. If that fails, a notice says why, because the choice will be lost when the
 * application ends. Resolves with whether it was stored.
 */
import { setSetting } from '../core_bridge/api/settings'
import { attempt } from './attempt'

export const saveChoice = (key: string, value: string) => attempt(() => setSetting({ key, value }))
