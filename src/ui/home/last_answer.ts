/** Keeps the token of the core's last answer for a `key`: the next answer is empty if nothing has changed since. */
export class LastAnswer {
  #key = ''
  #token = ''

  tokenFor(key: string) {
    return key === this.#key ? this.#token : ''
  }

  keep(key: string, token: string) {
    this.#key = key
    this.#token = token
  }
}
