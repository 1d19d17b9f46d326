import { hasValue, sameId } from '@/core/text.ts'
import type { ImportantSettingsInfo } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'

export type StepKind = 'welcome' | 'abb' | 'pa' | 'gender' | 'picture' | 'newPin' | 'emailSettings' | 'newPwd'

export interface Step {
  kind: StepKind
  /** The hotel whose terms or privacy agreement must be accepted. */
  quorlID?: Id
}

type StepInfo = Pick<
  ImportantSettingsInfo,
  | 'newUser'
  | 'acceptAbb'
  | 'acceptPA'
  | 'homeQuorlId'
  | 'quorlList'
  | 'gender'
  | 'hasImage'
  | 'requireNewPin'
  | 'needNewPWD'
>

const isMailLocked = ({ quorlList, homeQuorlId }: Pick<StepInfo, 'quorlList' | 'homeQuorlId'>) =>
  hasValue(quorlList[homeQuorlId]?.userProfileRestrictions.lockedProfileFields?.email)

/** One step for each hotel whose terms must be accepted, the home hotel first. */
function agreements(kind: 'abb' | 'pa', isRequired: Record<string, boolean>, homeQuorlID: Id): Step[] {
  const quorlIDs = Object.keys(isRequired).filter(ID => isRequired[ID])
  const positionOf = (ID: string) => (sameId(ID, homeQuorlID) ? 0 : Number(ID))
  quorlIDs.sort((a, b) => positionOf(a) - positionOf(b))
  return quorlIDs.map(quorlID => ({ kind, quorlID }))
}

/** Returns the steps, such as accepting the terms, that a user has to complete before using the app. */
export function stepsFor(info: StepInfo): Step[] {
  const personal: (Step | false)[] = [
    info.newUser && { kind: 'welcome' },
    ...agreements('abb', info.acceptAbb, info.homeQuorlId),
    ...agreements('pa', info.acceptPA, info.homeQuorlId),
    info.gender === 'unknown' && { kind: 'gender' },
    !info.hasImage && { kind: 'picture' },
    info.requireNewPin && { kind: 'newPin' },
  ]
  const steps = personal.filter(step => step !== false)
  // Users who only need a new password aren't asked for an e-mail address.
  if (steps.length && !isMailLocked(info)) steps.push({ kind: 'emailSettings' })
  if (info.needNewPWD) steps.push({ kind: 'newPwd' })
  return steps
}
