import type { TmToolRecord } from '../../api/org/directory.ts'
import type { Database } from '../core/data/database.ts'
import { addNode, type TreeName } from '../core/org/trees.ts'
import { defaultReactions } from '../core/org/defaultReactions.ts'
import { dateOrderOf } from '../core/time/parseTypedDate.ts'
import { unixNow } from '../core/time/time.ts'
import type { Settings } from '../settings.ts'
import { dateFormatOf } from './dateFormat.ts'
import { defaultRepairTypes } from './defaultRepairTypes.ts'

/** Modules of every hotel and every head office. */
const commonModules = ['analytics', 'tmStatDiags', 'reports', 'dashboard', 'dashboardMobile']

/** Modules of every hotel. */
export const hotelModules = [
  ...commonModules,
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

/** Modules of a head office, which has no rooms. */
export const officeModules = [
  ...commonModules,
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

/** Additional modules of hotels that aren't part of the demo. */
const additionalModules = [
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

/** The tool for lost property, with all fields that the app requires. */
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

/** The lost property tool of new hotels, with fields for where an item is kept, and to whom it is given back. */
export const defaultLostAndFound = {
  ...lostAndFound,
  additionalFields: [{ name: 'storage', type: 'string', label: 'Kept at', optional: true }],
  exportFields: { storage: 'Kept at', owner: 'Given to' },
  actionFields: { do: [{ name: 'owner', type: 'string', label: 'Given to' }] },
} satisfies TmToolRecord

/** Trees with types whose entries are public by default, so that reporting them is quick. */
const publicTrees = new Set<TreeName>(['repairTypes', 'guestTypes'])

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

/** Adds the root node of a hotel's tree, which has the name of the hotel. */
export function addRoot(db: Database, node: Omit<Parameters<typeof addNode>[1], 'parentID'>): number {
  const defaultFields = publicTrees.has(node.tree) ? { isPublic: '1' } : {}
  return addNode(db, { ...node, parentID: null, fields: { ...defaultFields, ...node.fields } })
}

interface Quorl {
  ID: number
  name: string
  language: string
  kind: 'hotel' | 'office'
  timezone: string
}

/**
 * Sets the modules and default options of all hotels, or of a single one. Runs at each start, since no page of the app
 * changes them, and a newer version may add some. Does nothing in a demo.
 */
export function provisionQuorls(db: Database, settings: Settings, quorlID: number | null = null) {
  if (db.get('SELECT 1 FROM users WHERE isDemo = 1')) return
  const quorls = db.all<Quorl>(
    'SELECT ID, name, language, kind, timezone FROM quorls WHERE ID = coalesce(?, ID)',
    quorlID,
  )
  for (const quorl of quorls) provisionQuorl(db, quorl, settings)
}

function provisionQuorl(
  db: Database,
  { ID: quorlID, name, language, kind, timezone }: Quorl,
  { termsUrl, wikiUrl }: Settings,
) {
  const isHotel = kind === 'hotel'
  const products = isHotel ? [...hotelModules, ...additionalModules] : [...officeModules]
  if (wikiUrl) products.push('confluenceArticlesImport')
  db.update('quorls', quorlID, {
    products: JSON.stringify(products),
    tmTools: JSON.stringify(isHotel ? [defaultLostAndFound] : []),
    // Connects all hotels of this server: members of one can be added to groups of another.
    chain: 'own',
    options: JSON.stringify({ ...defaultReactions, ...defaultRepairTypes, resetPassword: { value: 'enabled' } }),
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
