import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { tmToolType } from '@/core/org/tmToolType.ts'
import { guestRequestTypes, repairType, taskCategories, type CategoryTree } from '@/core/org/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { TmToolRecord } from '@api/org/directory.ts'
import { areas, type Lock } from '@api/org/entryTypes.ts'
import type { GenericField } from '@api/fields.ts'

/** A tree of types that administrators can edit. */
export interface TypeTree {
  title: string
  tree: CategoryTree
  /** Hotels whose types the user may edit, beginning with the user's own. */
  quorlIDs: Id[]
  savePath: string
  deletePath: string
  deleteTitle: string
  /** Users with this lock have no access to entries of these types. */
  lock: Lock
  /** Labels of the settings that these types have. Missing for tasks, whose types only define people. */
  words?: { acception: string; evaluation: string; result: string; escalation: string }
  /** Whether entries have custom fields, which data types group. */
  hasDataTypes?: true
  /** Returns the fields of a tool for which types have default values. */
  fieldsOf?: (quorlID: Id) => GenericField[]
  /** Key of the tree, if it belongs to a tool. */
  key?: string
}

/**
 * Returns the hotels whose types the user may edit. `moduleIn` returns the name used for permissions, which can differ
 * between hotels.
 */
function editableQuorls(product: string, moduleIn: (quorlID: Id) => string | undefined): Id[] {
  const canEdit = (quorlID: Id) => rights.hasAccess(quorlID, moduleIn(quorlID) ?? '', 'editCategoryTree')
  return membership
    .getSortedQuorls()
    .filter(({ ID, products }) => products.includes(product) && canEdit(ID))
    .map(({ ID }) => ID)
}

export const taskTypes = (): TypeTree => ({
  title: lang.t('Manage types', 'tmTool'),
  tree: taskCategories,
  quorlIDs: editableQuorls(areas.task.module, () => 'tasks'),
  savePath: 'taskTypes/save',
  deletePath: 'taskTypes/deleteType',
  deleteTitle: lang.t('Delete type', 'complaint'),
  lock: areas.task.lock,
})

export const repairTypes = (): TypeTree => ({
  title: lang.t('Manage repair types', 'repairs'),
  tree: repairType,
  quorlIDs: editableQuorls(areas.repair.module, () => 'repair'),
  savePath: 'repairTypes/save',
  deletePath: 'repairTypes/deleteType',
  deleteTitle: lang.t('Delete repair type', 'repairs'),
  lock: areas.repair.lock,
  words: {
    acception: lang.t('Recipients have to accept repair actively.', 'repairs'),
    evaluation: lang.t('The repair has to be acknowledged by me.', 'repairs'),
    result: lang.t('A result has to be submitted.', 'repairs'),
    escalation: lang.t('Send escalation notification when repair is undone', 'repairs'),
  },
  hasDataTypes: true,
})

export const guestTypes = (): TypeTree => ({
  title: lang.t('Manage guest request types', 'guestRequests'),
  tree: guestRequestTypes,
  quorlIDs: editableQuorls(areas.guest.module, () => 'guest'),
  savePath: 'guestRequestTypes/save',
  deletePath: 'guestRequestTypes/deleteType',
  deleteTitle: lang.t('Delete guest request type', 'guestRequests'),
  lock: areas.guest.lock,
  words: {
    acception: lang.t('Recipients have to accept guest request actively', 'guestRequests'),
    evaluation: lang.t('The guest request has to be acknowledged by me', 'guestRequests'),
    result: lang.t('A result has to be submitted', 'guestRequests'),
    escalation: lang.t('Send escalation notification when guest request is undone', 'guestRequests'),
  },
})

/** Returns one of the trees of types that hotels define for a custom tool. */
export function toolTypes({ key: toolKey, productName }: TmToolRecord, key: string): TypeTree {
  const toolIn = (quorlID: Id) => quorls.getTmTools(quorlID)?.[toolKey]
  const treeIn = (quorlID: Id) => toolIn(quorlID)?.trees?.find(tree => tree.key === key)
  // Not every hotel with the tool has this tree.
  const moduleIn = (quorlID: Id) => (treeIn(quorlID) ? toolIn(quorlID)?.accessedType : undefined)
  const quorlIDs = editableQuorls(productName, moduleIn)
  const tree = treeIn(quorlIDs[0] ?? '')
  return {
    title: tree?.manageLabel ?? lang.t('Manage types', 'tmTool'),
    tree: tmToolType.getSpecialApiForKey(key),
    quorlIDs,
    savePath: `tmToolTypes/save?key=${encodeURIComponent(key)}`,
    deletePath: `tmToolTypes/deleteType?key=${encodeURIComponent(key)}`,
    deleteTitle: lang.t('Delete type', 'complaint'),
    lock: areas.tool.lock,
    words: {
      acception: lang.t('Recipients have to accept new entries actively.', 'tmTool'),
      evaluation: tree?.optionEvaluation ?? lang.t('Entry has to be acknowledged by creator.', 'tmTool'),
      result: lang.t('A result has to be submitted.', 'tmTool'),
      escalation: lang.t('Send escalation notification when not completed', 'tmTool'),
    },
    fieldsOf: quorlID => treeIn(quorlID)?.additionalFields ?? [],
    key,
  }
}
