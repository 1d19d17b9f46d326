// The server of the browser tests. It runs one hotel after another in the same process, since starting a process for
// each would take longer than most tests.
import type { FastifyInstance } from 'fastify'
import { createApp } from '../server/app.ts'
import { defaultHashCost } from '../server/core/accounts/passwords.ts'
import { listeningUrl } from '../server/core/requests/address.ts'
import { prepareDemo } from '../server/demo/index.ts'
import { readSettings } from '../server/settings.ts'

let app: FastifyInstance | undefined

// Make hashing fast for the tests. Normally it is slow on purpose, and would delay each login.
Object.assign(defaultHashCost, { N: 2, r: 1, p: 1 })

async function open(environment: Record<string, string>) {
  const settings = readSettings({ HOST: '127.0.0.1', PORT: '0', ...environment })
  app = await createApp(settings)
  await app.listen({ port: settings.port, host: settings.host })
  await prepareDemo(app.db, settings)
  return listeningUrl(app)
}

/** Receives the settings of the next hotel, or "close". Sends the address of the hotel, or "closed". */
process.on('message', async (message: Record<string, string> | 'close') => {
  if (message === 'close') {
    await app!.close()
    process.send!('closed')
  } else {
    const address = await open(message)
    process.send!(address)
  }
})
