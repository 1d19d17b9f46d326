import { lang } from '@/i18n/lang.ts'
import type { LabelRole } from '@api/works/labels.ts'
import type { Condition } from '@api/works/rooms.ts'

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

/** Those that a new label can have. */
export const labelRoles = Object.keys(roles) as LabelRole[]

export const roleName = (role: LabelRole): string => roles[role]?.name() ?? ''

/** The cases that can be chosen for a label. */
export const casesOf = (role?: LabelRole): Condition[] =>
  (role && roles[role]?.cases) ?? ['checkin', 'stay', 'checkout']

/** Those that are chosen until somebody decides otherwise. */
export const usualCases = (role?: LabelRole): Condition[] =>
  role ? (roles[role]?.begins ?? casesOf(role)) : ['checkin', 'stay']
