import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { LabelRole } from '@api/operations/works/labels.ts'
import type { Condition } from '@api/operations/works/rooms.ts'
import { knowsGuests } from '../flavours.ts'

/** What is called a rule, and the cases in which it has something to say. */
const roles: Partial<Record<LabelRole, { name: () => string; cases: Condition[]; begins?: Condition[] }>> = {
  linenChange: { name: () => lang.t('Linen change', 'housekeeping'), cases: ['stay', 'checkout'], begins: ['stay'] },
  refresh: { name: () => lang.t('Room check', 'housekeeping'), cases: ['checkin', 'checkout'], begins: ['checkin'] },
  earlyCheckin: {
    name: () => lang.t('Early arrival', 'housekeeping'),
    cases: ['checkin', 'checkout'],
    begins: ['checkin'],
  },
  lateCheckout: { name: () => lang.t('Late departure', 'housekeeping'), cases: ['checkout'] },
  critical: { name: () => lang.t('Tight change', 'housekeeping'), cases: ['checkin', 'checkout'] },
  rush: { name: () => lang.t('Rush', 'housekeeping'), cases: ['checkin', 'stay', 'checkout'] },
  interval: { name: () => lang.t('Interval cleaning', 'housekeeping'), cases: ['stay'] },
}

/** They go by who stays, or stayed there last, and by the hour at which guests come and leave. */
const needGuests: LabelRole[] = ['refresh', 'earlyCheckin', 'lateCheckout', 'critical', 'interval']

/** Lobbies have neither arrivals nor stays, and nobody tells when they were used last. */
export const holdsInCommonAreas = (role?: LabelRole) => !role || !needGuests.includes(role)

/** Those that a new label can have. */
export const labelRoles = (quorlID: Id) =>
  (Object.keys(roles) as LabelRole[]).filter(role => knowsGuests(quorlID) || !needGuests.includes(role))

export const roleName = (role: LabelRole): string => roles[role]?.name() ?? ''

/** The cases that can be chosen for a label. */
export const casesOf = (role?: LabelRole): Condition[] =>
  (role && roles[role]?.cases) ?? ['checkin', 'stay', 'checkout']

/** Those that are chosen until somebody decides otherwise. */
export const usualCases = (quorlID: Id, role?: LabelRole): Condition[] => {
  if (!knowsGuests(quorlID)) return ['checkout']
  return role ? (roles[role]?.begins ?? casesOf(role)) : ['checkin', 'stay']
}
