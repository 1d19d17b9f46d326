import type { ChecklistApi, ChecklistRoleMap } from '@/tasks/checklists/checklistApi.ts'
import { sameId } from '@/core/text.ts'
import type { Checklist, Quest, QuestResponse } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { metaOf } from '@api/tasks/quests.ts'
import type { HousekeepingLabel, LabelAssignments } from '@api/operations/works/labels.ts'
import type { WorkDetails, WorkEntry } from '@api/operations/works/records.ts'
import type { Condition, Flavour } from '@api/operations/works/rooms.ts'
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
  needsFirst?: ChecklistApi['showRequirement']
}

/**
 * Returns all checklists of a work item: one for each case, such as a departure, and one for each label that has a
 * checklist.
 */
export function checklistsOf(work: WorkDetails, context: ChecklistContext): WorkChecklist[] {
  const { workUnit } = work
  const { asset } = workUnit

  /** Meters are read on the asset that is being maintained, unless the checkpoint names another one. */
  const withOwnAsset = (quest: Quest): Quest =>
    asset && !quest.asset && quest.questType === 'measurement'
      ? { ...quest, asset, meta: { ...metaOf(quest), assetID: asset.ID } }
      : quest

  /** Returns the data for showing a checklist. `labelID` is null if it doesn't belong to a label. */
  function checklistApi(
    entry: WorkEntry,
    labelID: Id | null,
    checklist: Checklist,
    responses: QuestResponse[] = [],
  ): ChecklistApi {
    // The assignee answers the checklist or, if there is none, this user.
    const recipients: ChecklistRoleMap = {}
    if (!context.isReadOnly) {
      const recipientID = Number(work.userID) ? work.userID : context.userID
      recipients[recipientID] = { roles: ['recipient'] }
    }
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
      checklist: { ...checklist, mode: 'alone', quests: checklist.quests.map(withOwnAsset) },
      responses,
      recipients,
      isInProgress: !isFinished(work.workStatus),
      origin: workRef(work),
      ...unitLocation(workUnit),
      showRequirement: context.needsFirst,
    }
  }

  return Object.values(work.works).flatMap(entry => {
    const { condition, checklist, workLabels } = entry
    const ownList = checklist ? [{ api: checklistApi(entry, null, checklist, entry.clResponses), condition }] : []
    const ofLabels = workLabels.flatMap((one): WorkChecklist[] => {
      const label = context.getLabelByID(one.labelID)
      const list = one.checklist ?? label?.checklist
      return list?.quests.length
        ? [{ api: checklistApi(entry, one.labelID, list, one.clResponses), label, condition }]
        : []
    })
    return [...ownList, ...ofLabels]
  })
}

/**
 * Returns the labels of each entry after switching some of them on or off. Labels are only added where the rules allow
 * it.
 */
export function withLabels({ works }: Pick<WorkDetails, 'works'>, switched: Map<Id, boolean>): LabelAssignments {
  const entries = Object.values(works).map(({ ID, workLabels, workSetting }) => {
    const isSwitched = (labelID: Id) => [...switched.keys()].some(one => sameId(one, labelID))
    const before = workLabels.map(({ labelID }) => labelID)
    const kept = before.filter(labelID => !isSwitched(labelID))
    const allowed = workSetting?.labelSettings ?? []
    const added = [...switched].flatMap(([labelID, isOn]) =>
      isOn && allowed.some(one => sameId(one.labelID, labelID)) ? [labelID] : [],
    )
    return [String(ID), { workLabels: [...kept, ...added], before }]
  })
  return Object.fromEntries(entries)
}
