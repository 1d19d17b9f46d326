import type { AnalyticsTool } from '../../api/analytics/statistics.ts'
import { writeCluster } from '../analytics/clusterRows.ts'
import type { Database } from '../core/data/database.ts'

const tools: AnalyticsTool[] = ['tasks2', 'repairTool', 'guestRequest', 'housekeeping', 'lostAndFound', 'member']
const balticTowns = ['Gdansk', 'Helsinki', 'Kiel', 'Rostock', 'Stockholm', 'Tallinn']

/**
 * Adds clusters to the demo, by which the head office sees the analytics of all hotels without being a member there.
 */
export function fillClusters(db: Database) {
  const hotels = db.all<{ ID: number; name: string }>(
    `SELECT ID, name FROM quorls WHERE products LIKE '%"housekeeping"%' ORDER BY ID`,
  )
  const idOf = (login: string) => db.get<{ ID: number }>('SELECT ID FROM users WHERE login = ?', login)!.ID
  const named = [{ type: 'user' as const, ID: idOf('headoffice'), tools }]
  function addCluster(name: string, members: typeof hotels) {
    const quorlIDs = members.map(({ ID }) => ID)
    if (quorlIDs.length) writeCluster(db, { name, quorlIDs, named }, { createrID: idOf('admin') })
  }
  addCluster('Brightquay hotels', hotels)
  const balticHotels = hotels.filter(({ name }) => balticTowns.some(town => name.endsWith(town)))
  addCluster('Baltic coast', balticHotels)
}
