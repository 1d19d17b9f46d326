import { HttpError } from '../../../core/httpError.ts'
import type { FormRights, TaskRights } from '../../rights.ts'
import { optionsOf, type OccurrenceRow } from '../../rows.ts'
import type { TaskInput } from './formInput.ts'

/** Returns the input for a new task. Users without the rights can only create public tasks for themselves. */
export function permittedInput(input: TaskInput, rights: FormRights, userID: number): TaskInput {
  if (input.isTemplate && !input.isDraft) requirePublishing(rights)
  const options = { ...input.options }
  if (!rights.chooseRecipients) options.recipients = { user: [userID], group: [] }
  return { ...input, isPublic: rights.hide ? input.isPublic : 1, options }
}

/** Returns the input for an existing task, with the stored values of all fields that the user can't change. */
export function permittedChange(
  input: TaskInput,
  occurrence: OccurrenceRow,
  rights: FormRights & Pick<TaskRights, 'manage' | 'dispatch'>,
  userID: number,
): TaskInput {
  const stored = optionsOf(occurrence)
  const isTemplate = !!occurrence.isTemplate
  // Only the creator can turn a template into a draft, since nobody else can open drafts.
  const isDraft = occurrence.createrID === userID ? input.isDraft : !!occurrence.isDraft
  if (isTemplate && !isDraft && occurrence.isDraft) requirePublishing(rights)

  const options = { ...input.options }
  if (input.keepsEscalation) {
    options.escalationType = stored.escalationType
    options.escalationTime = stored.escalationTime
  }
  if (!rights.chooseRecipients) options.recipients = stored.recipients
  // Only the creator and administrators may decide who can read the results. `finishType` is part of that: if one
  // recipient is enough, all of them can read the answers.
  if (!rights.manage && !isTemplate) {
    options.privateResult = stored.privateResult
    if (stored.privateResult && stored.finishType === 'all' && !rights.dispatch) options.finishType = 'all'
  }
  return { ...input, isTemplate, isDraft, isPublic: rights.hide ? input.isPublic : occurrence.isPublic, options }
}

function requirePublishing({ publishTemplate }: FormRights) {
  if (!publishTemplate) throw new HttpError(403, 'You don’t have permission to do this.')
}
