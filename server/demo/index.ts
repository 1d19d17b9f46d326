/*
 * Fills an empty database with demo data, or gives the demo users of a filled one the configured
 * password, and returns the text for signing in. prepareDemo chooses between the two mainly by
 * looking for a row in quorls. The fill writes in one transaction, in an order where later steps
 * use what earlier ones stored or returned.
 */
import { generatePassphrase } from '../core/accounts/generatePassphrase.ts'
import { hashPassword, passwordMatches, setPassword } from '../core/accounts/passwords.ts'
import type { Database } from '../core/data/database.ts'
import { updateSearchIndex } from '../search/searchIndex.ts'
import type { Settings } from '../settings.ts'
import { sortNewRowsByTime } from './bulk.ts'
import { createFiles, createPortraits } from './files.ts'
import { fillDemo } from './fill.ts'
import { fillCalendar } from './fillCalendar.ts'
import { fillClusters } from './fillClusters.ts'
import { fillDevices } from './fillDevices.ts'
import { fillHistory, fillPosts } from './fillPosts.ts'
import { fillHandbook } from './handbook/fillHandbook.ts'
import { fillManyArticles } from './handbook/fillManyArticles.ts'
import { fillManyAppointments } from './fillManyAppointments.ts'
import { connectDemo } from './externalSystems.ts'
import { fillHandovers } from './fillHandovers.ts'
import { fillManyTasks } from './fillManyTasks.ts'
import { fillTasks } from './fillTasks.ts'
import { fillTemplates } from './fillTemplates.ts'
import { fillYear } from './fillYear.ts'
import { largeChain, smallGroup } from './hotels.ts'
import { roles } from './roles.ts'
import { fillMachines } from './rooms/fillMachines.ts'
import { fillRooms } from './rooms/fillRooms.ts'
import { fillPastDays } from './rooms/pastDays.ts'
import { connectReservations } from './rooms/reservations.ts'
import { createDemoContext } from './demoContext.ts'

async function fillDatabase(db: Database, { demo, dataDir }: Settings, password: string) {
  const houses = demo === 'large' ? largeChain(5000 - roles.length) : smallGroup
  // Everything asynchronous is finished before the transaction, whose callback is synchronous. If
  // one of the three fails, the fill has not yet begun to write to the database.
  const [hash, files, portraits] = await Promise.all([
    hashPassword(password),
    createFiles(dataDir),
    createPortraits(dataDir),
  ])
  db.transaction(() => {
    fillDemo(db, dataDir, houses, portraits, hash)
    fillClusters(db)
    fillDevices(db)
    if (demo === 'large') fillHistory(db)
    sortNewRowsByTime(db, () => {
      const context = createDemoContext(db, files)
      fillPosts(context)
      // The year, the templates and the calendar need these places, so the tasks come first.
      const places = fillTasks(context)
      if (demo === 'small') fillYear(db, places.slice(0, 2))
      fillTemplates(context, places)
      fillCalendar(context, places)
      fillHandovers(context)
      fillHandbook(context)
      fillRooms(db)
      fillMachines(db)
    })
    fillPastDays(db, demo === 'large' ? 365 : 90)
    if (demo === 'large') {
      fillManyTasks(db)
      fillManyAppointments(db)
      // Reads the first hotel, its categories and its members from the database, so it must run
      // after the steps that create them.
      fillManyArticles(db)
    }
    // Index many entries at once: that is much faster, and there are no requests yet that would have to wait.
    while (updateSearchIndex(db, 20_000));
  })
}

/** Fills an empty database with demo data. Returns a text that explains how to sign in. */
export async function prepareDemo(db: Database, settings: Settings): Promise<string> {
  const isEmpty = !db.get('SELECT 1 FROM quorls')
  let password = settings.demoPassword
  if (isEmpty && settings.demo !== 'none') {
    // A generated password can be read only in the text returned now; a later start without a
    // configured one shows the hint instead.
    password ??= generatePassphrase()
    await fillDatabase(db, settings, password)
  } else if (password) {
    await changePassword(db, password)
  }

  const logins = db.all<{ login: string }>('SELECT login FROM users WHERE isDemo = 1 ORDER BY ID')
  if (!logins.length) return ''
  connectDemo(db)
  connectReservations()
  return [
    `Sign in as  ${logins.map(({ login }) => login).join(', ')}`,
    `Password    ${password ?? 'as shown at the first start; DEMO_PASSWORD sets a new one'}`,
  ].join('\n')
}

/** Sets the password of the demo users. Skips those who have it already, since a change signs them out everywhere. */
async function changePassword(db: Database, password: string) {
  const people = db.all<{ ID: number; password: string }>('SELECT ID, password FROM users WHERE isDemo = 1')
  const newHash = await hashPassword(password)
  // Users with the same stored hash are checked together. Those who are changed here all get
  // newHash, so at the next start one slow comparison covers the whole group.
  for (const [hash, group] of Map.groupBy(people, person => person.password)) {
    if (await passwordMatches(password, hash)) continue
    // The comparison is awaited before this, since the callback of a transaction is synchronous.
    db.transaction(() => group.forEach(({ ID }) => setPassword(db, ID, newHash)))
  }
}
