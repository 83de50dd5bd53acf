/** Everything that a home node answers over http, one line a path. */
import type { HttpPath } from '../node/http'
import { botPaths } from './bots/bot_api'
import { hooks } from './bots/hooks'
import { followPaths } from './follows/lending'
import { joinPage } from './invitations/join_page'

export const httpPaths: readonly HttpPath[] = [...botPaths, ...followPaths, hooks, joinPage]
