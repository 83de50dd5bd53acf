/** The token of a feed, by which the core answers only what changed; good only for the thing that it was answered for. */
export class Feed {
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
