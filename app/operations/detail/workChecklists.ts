import { includesId } from '@/core/text.ts'
import type { ChecklistApi, ChecklistRoleMap } from '@/tasks/checklists/checklistApi.ts'
import type { Checklist, Quest, QuestResponse } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { metaOf } from '@api/tasks/quests.ts'
import type { HousekeepingLabel, LabelAssignments } from '@api/operations/works/labels.ts'
import type { WorkDetails, WorkEntry } from '@api/operations/works/records.ts'
import type { Condition, Flavour, WorkUnit } from '@api/operations/works/rooms.ts'
import { isFinished } from '@api/operations/works/steps.ts'
import { workRef, unitLocation, unitName } from '../workTexts.ts'

export const apiBase = 'housekeeping/checklists'

export interface WorkChecklist {
  api: ChecklistApi
  /** The label that requires this checklist. Without a label, it belongs to `condition`. */
  label?: Pick<HousekeepingLabel, 'name' | 'color'>
  condition: Condition
}

interface ChecklistContext {
  flavour: Flavour
  userID: Id
  getLabelByID(ID: Id): HousekeepingLabel | undefined
  /** Whether the work is planned for a later day, so that its checklists can't be answered yet. */
  isReadOnly?: boolean
  showRequirement?: ChecklistApi['showRequirement']
}

/** A checklist of a work, with its answers. `labelID` is null if it doesn't belong to a label. */
interface AnsweredChecklist {
  labelID: Id | null
  checklist: Checklist
  responses?: QuestResponse[]
}

/**
 * Returns all checklists of a work item: one for each case, such as a departure, and one for each label that has a
 * checklist.
 */
export function checklistsOf(work: WorkDetails, context: ChecklistContext): WorkChecklist[] {
  const checklists: WorkChecklist[] = []
  for (const entry of Object.values(work.works)) {
    const { condition, checklist, clResponses, workLabels } = entry
    if (checklist) {
      const api = checklistApi(work, entry, { labelID: null, checklist, responses: clResponses }, context)
      checklists.push({ api, condition })
    }
    for (const workLabel of workLabels) {
      const { labelID, clResponses: responses } = workLabel
      const label = context.getLabelByID(labelID)
      // The work may have a checklist of its own for this label, which replaces the label's general one.
      const labelChecklist = workLabel.checklist ?? label?.checklist
      if (!labelChecklist?.quests.length) continue
      const api = checklistApi(work, entry, { labelID, checklist: labelChecklist, responses }, context)
      checklists.push({ api, label, condition })
    }
  }
  return checklists
}

/** Returns the data for showing a checklist. */
function checklistApi(
  work: WorkDetails,
  entry: WorkEntry,
  { labelID, checklist, responses = [] }: AnsweredChecklist,
  context: ChecklistContext,
): ChecklistApi {
  const { workUnit } = work
  const quests = checklist.quests.map(quest => withMaintainedAsset(quest, workUnit))
  return {
    apiBase,
    subject: {
      workGroupID: work.ID,
      workID: entry.ID,
      labelID,
      settingID: entry.fromSetting,
      unitID: entry.initID,
      quorlID: entry.quorlID,
      routineID: entry.routineID,
      basicSettingsType: context.flavour,
      type: labelID === null ? 'workSetting' : 'label',
      title: unitName(workUnit),
    },
    checklist: { ...checklist, mode: 'alone', quests },
    responses,
    recipients: recipientsOf(work, context),
    isInProgress: !isFinished(work.workStatus),
    origin: workRef(work),
    ...unitLocation(workUnit),
    showRequirement: context.showRequirement,
  }
}

/** The assignee answers the checklists or, if there is none, this user. */
function recipientsOf(work: WorkDetails, { isReadOnly, userID }: ChecklistContext): ChecklistRoleMap {
  const recipients: ChecklistRoleMap = {}
  if (isReadOnly) return recipients
  const recipientID = Number(work.userID) ? work.userID : userID
  recipients[recipientID] = { roles: ['recipient'] }
  return recipients
}

/** Meters are read on the asset that is being maintained, unless the checkpoint names another one. */
function withMaintainedAsset(quest: Quest, { asset }: WorkUnit): Quest {
  if (!asset || quest.asset || quest.questType !== 'measurement') return quest
  return { ...quest, asset, meta: { ...metaOf(quest), assetID: asset.ID } }
}

/**
 * Returns the labels of each entry after some were added (true) or removed (false). They are only added to the entries
 * whose rules allow it.
 */
export function withLabels({ works }: Pick<WorkDetails, 'works'>, changedLabels: Map<Id, boolean>): LabelAssignments {
  const changedIDs = [...changedLabels.keys()]
  const addedIDs = changedIDs.filter(ID => changedLabels.get(ID))
  const assignments: LabelAssignments = {}
  for (const { ID, workLabels, workSetting } of Object.values(works)) {
    const previousIDs = workLabels.map(({ labelID }) => labelID)
    const allowedIDs = (workSetting?.labelSettings ?? []).map(({ labelID }) => labelID)
    const unchangedIDs = previousIDs.filter(labelID => !includesId(changedIDs, labelID))
    const allowedAddedIDs = addedIDs.filter(labelID => includesId(allowedIDs, labelID))
    assignments[String(ID)] = { workLabels: [...unchangedIDs, ...allowedAddedIDs], before: previousIDs }
  }
  return assignments
}
