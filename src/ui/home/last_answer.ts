/**
 * The token of the core's last answer, and what was asked for. With the token, the next answer is empty if nothing has changed
 * since.
 */
export class LastAnswer {
  #key = ''
  #token = ''

  /** Empty if something else was asked for last: then the answer is complete. */
  tokenFor(key: string) {
    return key === this.#key ? this.#token : ''
  }

  keep(key: string, token: string) {
    this.#key = key
    this.#token = token
  }
}
