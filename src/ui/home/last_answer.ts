/** Keeps the token of the core's last answer, so that the next answer contains only changes. Valid only for the same `key`. */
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
