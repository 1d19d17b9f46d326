import type { TmToolRecord } from '../../api/house/directory.ts'
import type { Database } from '../core/data/database.ts'
import { addNode, type TreeName } from '../core/house/trees.ts'
import { usualReactions } from '../core/house/usualReactions.ts'
import { dateOrderOf } from '../core/time/dayOf.ts'
import { unixNow } from '../core/time/time.ts'
import type { Settings } from '../settings.ts'
import { dateFormatOf } from './dateFormat.ts'
import { usualRepairs } from './usualRepairs.ts'

/** What every house has, also one without guests. */
const houseModules = ['analytics', 'tmStatDiags', 'reports', 'dashboard', 'dashboardMobile']

/** What every hotel works with. */
export const hotelModules = [
  ...houseModules,
  'home',
  'activityStream',
  'handovers',
  'news',
  'ideas',
  'handbook',
  'tasks2',
  'tmChecklists',
  'walkthroughs',
  'inspections',
  'taskExport',
  'calendar2',
  'repairTool',
  'repairsExport',
  'guestRequest',
  'guestRequestExport',
  'housekeeping',
  'handoverTemplates',
  'newsTemplates',
  'ideaTemplates',
  'articleTemplates',
  'articleReview',
  'tmTemplates',
  'calendarTemplates',
]

/** What a head office works with, which looks after no rooms. */
export const officeModules = [
  ...houseModules,
  'home',
  'activityStream',
  'news',
  'ideas',
  'handbook',
  'tasks2',
  'calendar2',
  'memberlist',
  'tmTemplates',
]

/** What a hotel of one's own works with besides. */
const ownModules = [
  'memberlist',
  'welcomeMessage',
  'announcements',
  'moments',
  'assets',
  'minibar',
  'qvHistoryTab',
  'lostAndFound',
  'glitchExport',
]

/** What the app must know of lost property. */
export const lostAndFound = {
  key: 'lostAndFound',
  icon: 'lostAndFound',
  productName: 'lostAndFound',
  accessedType: 'lostAndFound',
  v2_tasks_type: 'LOSTANDFOUND',
  searchType: 20,
  baseCtrl: 'lostAndFound',
  trees: [{ key: 'lostAndFound' }],
  categoryTreeKey: 'lostAndFound',
  name: 'Lost and found',
  titleListing: 'Lost and found',
  titleDetail: 'Lost item',
}

/** With what is asked of whoever finds something, or hands it out. */
export const usualLostAndFound = {
  ...lostAndFound,
  additionalFields: [{ name: 'storage', type: 'string', label: 'Kept at', optional: true }],
  exportFields: { storage: 'Kept at', owner: 'Given to' },
  actionFields: { do: [{ name: 'owner', type: 'string', label: 'Given to' }] },
} satisfies TmToolRecord

/** Whoever reports these in a hurry isn't asked who may see them. */
const toldToAll = new Set<TreeName>(['repairTypes', 'guestTypes'])

export const trees: TreeName[] = [
  'taskCategories',
  'repairTypes',
  'guestTypes',
  'handbookCats',
  'locations',
  'assetTypes',
  'template handover',
  'template news',
  'template idea',
  'template article',
  'template task',
  'template walk',
  'template inspection',
  'template calendar',
  `tmToolType_${lostAndFound.categoryTreeKey}`,
]

/** The first node of a quorl's tree, which bears its name. */
export const addRoot = (db: Database, { fields, ...node }: Omit<Parameters<typeof addNode>[1], 'parentID'>): number =>
  addNode(db, { ...node, parentID: null, fields: { ...(toldToAll.has(node.tree) && { isPublic: '1' }), ...fields } })

interface Quorl {
  ID: number
  name: string
  language: string
  kind: 'hotel' | 'office'
  timezone: string
}

/**
 * Gives each hotel without a demo, or this one alone, what it works with, at each start: no screen changes it, and a newer
 * version may bring more.
 */
export function equip(db: Database, settings: Settings, quorlID: number | null = null) {
  if (db.get('SELECT 1 FROM users WHERE isDemo = 1')) return
  const quorls = db.all<Quorl>(
    'SELECT ID, name, language, kind, timezone FROM quorls WHERE ID = coalesce(?, ID)',
    quorlID,
  )
  for (const quorl of quorls) equipOne(db, quorl, settings)
}

function equipOne(
  db: Database,
  { ID: quorlID, name, language, kind, timezone }: Quorl,
  { termsUrl, wikiUrl }: Settings,
) {
  const isHotel = kind === 'hotel'
  const products = [
    ...(isHotel ? [...hotelModules, ...ownModules] : officeModules),
    ...(wikiUrl ? ['confluenceArticlesImport'] : []),
  ]
  db.update('quorls', quorlID, {
    products: JSON.stringify(products),
    tmTools: JSON.stringify(isHotel ? [usualLostAndFound] : []),
    // Whoever works in one of them can get a group of another one.
    chain: 'own',
    options: JSON.stringify({ ...usualReactions, ...usualRepairs, resetPassword: { value: 'enabled' } }),
    asksForTerms: termsUrl ? 1 : 0,
  })
  const dateFormat = JSON.stringify(dateFormatOf(dateOrderOf(language, timezone)))
  db.run(
    `UPDATE quorls SET globals = json_set(globals, '$.dateformat', json(?))
     WHERE ID = ? AND globals -> '$.dateformat' IS NULL`,
    dateFormat,
    quorlID,
  )
  for (const tree of trees) {
    if (db.get('SELECT 1 FROM treeNodes WHERE tree = ? AND quorlID = ?', tree, quorlID)) continue
    addRoot(db, { tree, quorlID, name, createTime: unixNow() })
  }
}
