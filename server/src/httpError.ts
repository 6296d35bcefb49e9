// Refusals: a request that the server does not carry out, with the status and the word that it answers.

export class HttpError extends Error {
  readonly status: number
  readonly code: string

  constructor(status: number, code: string) {
    super(code)
    this.name = 'HttpError'
    this.status = status
    this.code = code
  }
}
