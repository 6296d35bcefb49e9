// Answers: reading a request's JSON and writing what goes back.

import type { IncomingMessage, ServerResponse } from 'node:http'
import { HttpError } from './httpError'

const MAX_JSON_BYTES = 65_536

export const ANY_ORIGIN = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'Content-Type, Authorization',
  'Access-Control-Allow-Methods': 'GET, POST, PUT, DELETE, OPTIONS',
}

export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { 'Content-Type': 'application/json; charset=utf-8' })
  response.end(JSON.stringify(body))
}

function readBody(request: IncomingMessage, limit: number): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const chunks: Buffer[] = []
    let size = 0
    request.on('data', (chunk: Buffer) => {
      size += chunk.length
      if (size <= limit) {
        chunks.push(chunk)
        return
      }
      // The rest is read and dropped: a connection cut while it sends would not see the answer.
      chunks.length = 0
      reject(new HttpError(413, 'too_large'))
    })
    request.on('end', () => resolve(Buffer.concat(chunks)))
    request.on('error', reject)
  })
}

/** The fields of a JSON object; an empty body has none. */
export async function readJson(
  request: IncomingMessage,
  limit = MAX_JSON_BYTES,
): Promise<Record<string, unknown>> {
  const text = (await readBody(request, limit)).toString('utf8')
  if (!text) return {}
  try {
    const value = JSON.parse(text)
    return typeof value === 'object' && value !== null ? value : {}
  } catch {
    throw new HttpError(400, 'bad_json')
  }
}
