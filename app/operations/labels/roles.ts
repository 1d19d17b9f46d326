import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { LabelRole } from '@api/operations/works/labels.ts'
import type { Condition } from '@api/operations/works/rooms.ts'
import { knowsGuests } from '../flavours.ts'

/** Roles of labels that have a rule: the cases in which they can apply, and those that are selected by default. */
const roles: Partial<Record<LabelRole, { name: () => string; cases: Condition[]; defaults?: Condition[] }>> = {
  linenChange: { name: () => lang.t('Linen change', 'housekeeping'), cases: ['stay', 'checkout'], defaults: ['stay'] },
  refresh: { name: () => lang.t('Room check', 'housekeeping'), cases: ['checkin', 'checkout'], defaults: ['checkin'] },
  earlyCheckin: {
    name: () => lang.t('Early arrival', 'housekeeping'),
    cases: ['checkin', 'checkout'],
    defaults: ['checkin'],
  },
  lateCheckout: { name: () => lang.t('Late departure', 'housekeeping'), cases: ['checkout'] },
  critical: { name: () => lang.t('Tight change', 'housekeeping'), cases: ['checkin', 'checkout'] },
  rush: { name: () => lang.t('Rush', 'housekeeping'), cases: ['checkin', 'stay', 'checkout'] },
  interval: { name: () => lang.t('Interval cleaning', 'housekeeping'), cases: ['stay'] },
}

/** Label roles that depend on reservations, or on the times at which guests arrive and leave. */
const needGuests: LabelRole[] = ['refresh', 'earlyCheckin', 'lateCheckout', 'critical', 'interval']

/** Whether the role also makes sense for common areas, which have no guests. */
export const canApplyToCommonAreas = (role?: LabelRole) => !role || !needGuests.includes(role)

/** Roles that a new label can have. */
export const labelRoles = (quorlID: Id) =>
  (Object.keys(roles) as LabelRole[]).filter(role => knowsGuests(quorlID) || !needGuests.includes(role))

export const roleName = (role: LabelRole): string => roles[role]?.name() ?? ''

/** Cases that can be selected for a label. */
export const casesOfRole = (role?: LabelRole): Condition[] =>
  (role && roles[role]?.cases) ?? ['checkin', 'stay', 'checkout']

/** Returns the conditions, such as "checkout", that are selected by default for a new label with this role. */
export function defaultCasesOf(quorlID: Id, role?: LabelRole): Condition[] {
  // Without reservations, every room counts as a departure.
  if (!knowsGuests(quorlID)) return ['checkout']
  if (!role) return ['checkin', 'stay']
  return roles[role]?.defaults ?? casesOfRole(role)
}
