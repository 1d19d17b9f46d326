import { hasValue, sameId } from '@/core/text.ts'
import type { ImportantSettingsInfo } from '@api/account/account.ts'
import type { Id } from '@api/common.ts'

export type StepKind = 'welcome' | 'abb' | 'pa' | 'gender' | 'picture' | 'newPin' | 'emailSettings' | 'newPwd'

export interface Step {
  kind: StepKind
  /** Whose terms, or whose privacy agreement. */
  quorlID?: Id
}

type Needs = Pick<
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

const isMailLocked = ({ quorlList, homeQuorlId }: Pick<Needs, 'quorlList' | 'homeQuorlId'>) =>
  hasValue(quorlList[homeQuorlId]?.userProfileRestrictions.lockedProfileFields?.email)

/** What must be accepted: first that of the home quorl. */
function agreements(kind: 'abb' | 'pa', asked: Record<string, boolean>, home: Id): Step[] {
  const ids = Object.keys(asked).filter(id => asked[id])
  const place = (id: string) => (sameId(id, home) ? 0 : Number(id))
  return ids.sort((a, b) => place(a) - place(b)).map(quorlID => ({ kind, quorlID }))
}

/** What a person is asked before she begins; empty when nothing is missing. */
export function stepsFor(info: Needs): Step[] {
  const personal: (Step | false)[] = [
    info.newUser && { kind: 'welcome' },
    ...agreements('abb', info.acceptAbb, info.homeQuorlId),
    ...agreements('pa', info.acceptPA, info.homeQuorlId),
    info.gender === 'unknown' && { kind: 'gender' },
    !info.hasImage && { kind: 'picture' },
    info.requireNewPin && { kind: 'newPin' },
  ]
  const steps = personal.filter(step => step !== false)
  // Whoever only needs a new password is asked for nothing else.
  if (steps.length && !isMailLocked(info)) steps.push({ kind: 'emailSettings' })
  if (info.needNewPWD) steps.push({ kind: 'newPwd' })
  return steps
}
