/**
 * Commands for a running node, such as `npm run node -- unlist ID`. Everybody who can read the node's folder may give them: it
 * contains a key for this, which is made when it is first needed.
 */
import { timingSafeEqual } from 'node:crypto'
import { join } from 'node:path'
import { servingProcess } from '../../host/system/data_directory'
import { readFileIfThere, replaceFile } from '../../host/system/files'
import { StartProblem } from '../../host/system/start_problem'
import { randomId } from '../model/ids'
import type { HomeNode } from './home_node'
import type { HttpPath } from './http'

const keyFile = (folder: string) => join(folder, 'operator_key')
const longestSubject = 1000

const isOperator = ({ folder }: HomeNode, authorization = '') => {
  const key = readFileIfThere(keyFile(folder))
  if (!key) return false
  const expected = Buffer.from(`Bearer ${key}`)
  const given = Buffer.from(authorization)
  return given.length === expected.length && timingSafeEqual(given, expected)
}

/** Declares a command. `act` returns a sentence for the operator, or throws one if the command fails. */
export const operatorCommand = (name: string, act: (subject: string, node: HomeNode) => Promise<string>): HttpPath => ({
  method: 'POST',
  path: `/operator/${name}`,
  async answer({ headers, body }, node) {
    if (!isOperator(node, headers.authorization)) return { status: 404 }
    const subject = await body(longestSubject)
    return act(subject, node).then(
      (done) => ({ body: done }),
      (error: Error) => ({ status: 400, body: error.message }),
    )
  },
})

/** Sends a command to the running node, and returns the answer. */
export const tellNode = async (folder: string, [command = '', ...subject]: readonly string[]) => {
  const running = servingProcess(folder)
  if (!running) throw new StartProblem(`No node is running in ${folder}.`)
  const key = readFileIfThere(keyFile(folder)) ?? randomId()
  replaceFile(keyFile(folder), key)
  const answer = await fetch(`http://127.0.0.1:${running.port}/operator/${encodeURIComponent(command)}`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${key}` },
    body: subject.join(' '),
  })
  if (answer.status === 404) throw new StartProblem(`The node doesn't know "${command}".`)
  const said = await answer.text()
  if (!answer.ok) throw new StartProblem(said)
  return said
}
