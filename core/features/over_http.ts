/** All paths that a home node answers over HTTP. */
import type { HttpPath } from '../node/http'
import { botPaths } from './bots/bot_http'
import { hooks } from './bots/hooks'
import { unlist } from './discovery/unlist'
import { followPaths } from './follows/giving_posts'
import { joinPage, shortJoinPage } from './invitations/join_page'

export const httpPaths: readonly HttpPath[] = [...botPaths, ...followPaths, hooks, joinPage, shortJoinPage, unlist]
