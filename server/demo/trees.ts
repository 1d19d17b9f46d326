import { defaultLanguage } from '../../api/texts/catalogIDs.ts'
import type { Database } from '../core/data/database.ts'
import { addNode, type TreeName } from '../core/org/trees.ts'
import { textsOf } from '../core/texts.ts'
import { addRoot } from '../hotel/provisionQuorls.ts'
import { addOutline, defaultLists, type GroupsByDuty, type DefaultList } from '../hotel/defaultLists.ts'
import type { DemoHotel } from './hotels.ts'
import { english, german } from './outlines.ts'

/** Returns the texts in the language of the hotel. */
export const wordsOf = (house: DemoHotel) => (house.language === defaultLanguage ? english : german)

/** Adds the trees of a hotel: categories, types and locations, with all rooms. */
export function addTrees(db: Database, quorlID: number, house: DemoHotel, groups: GroupsByDuty, createTime: number) {
  const words = wordsOf(house)

  function addTree(tree: TreeName, outline: string, { rootFields, fieldsOfType }: Partial<DefaultList> = {}): number {
    const ID = addRoot(db, { tree, quorlID, name: house.name, fields: rootFields, createTime })
    addOutline(db, { tree, quorlID, ID, createTime }, outline, fieldsOfType)
    return ID
  }

  addTree('handbookCats', words.handbook)
  for (const name of words.ideas) addNode(db, { tree: 'ideaCategories', quorlID, parentID: null, name, createTime })
  for (const list of defaultLists(textsOf(house.language), groups)) {
    const { tree, outline } = list
    const isOfTemplates = tree.startsWith('template ')
    if (!house.rooms && !isOfTemplates && tree !== 'taskCategories') continue
    const parentID = addTree(tree, outline, list)
    const fields = { onlyAdmins: true }
    if (isOfTemplates) addNode(db, { tree, quorlID, parentID, name: words.fromHeadOffice, fields, createTime })
  }
  if (!house.rooms) return

  const places = addTree('locations', words.places)
  for (let floor = 1; floor <= house.rooms.floors; floor++) {
    const place = { tree: 'locations', quorlID, createTime } as const
    const parentID = addNode(db, { ...place, parentID: places, name: `${words.floor} ${floor}` })
    for (let room = 1; room <= house.rooms.perFloor; room++) {
      // Hotels have no room 13.
      if (room !== 13) addNode(db, { ...place, parentID, name: `${floor}${String(room).padStart(2, '0')}` })
    }
  }
}
