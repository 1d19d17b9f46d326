import type { Grants } from './memberRights.ts'

/** The rights that members of each department have, in addition to those of all members. */
export const departmentRights = {
  management: {
    analytics: ['read'],
    announcement: ['edit'],
    articleTemplate: ['write', 'editCategoryTree'],
    asset: ['write', 'edit', 'delete', 'administrate', 'report'],
    calendar: ['create', 'createOther'],
    calendarTemplate: ['write'],
    dashboard: ['edit', 'editPreset'],
    guest: ['private', 'editCategoryTree', 'export', 'report', 'statistic'],
    handbook: ['write', 'private', 'category', 'administrate'],
    handover: ['prepare'],
    handoverTemplate: ['write', 'editCategoryTree'],
    housekeeping: ['readOther', 'manage', 'administrate', 'report'],
    idea: ['private', 'export', 'report'],
    ideaCategory: ['write'],
    ideaTemplate: ['write'],
    inspection: ['write'],
    lostAndFound: ['write', 'private', 'editCategoryTree', 'export', 'report', 'statistic'],
    minibar: ['use', 'administrate', 'export', 'report'],
    moment: ['edit'],
    news: ['write', 'private', 'prepare'],
    newsTemplate: ['write', 'editCategoryTree'],
    ppm: ['read', 'readOther', 'manage', 'administrate', 'report'],
    profile: ['edit'],
    repair: ['private', 'editCategoryTree', 'export', 'report', 'statistic'],
    roomLocation: ['administrate', 'configureRooms'],
    tag: ['edit'],
    tasks: ['editCategoryTree', 'export', 'report', 'checklistExport'],
    tmTemplate: ['write', 'editCategoryTree'],
    walkthrough: ['write'],
  },
  frontOffice: {
    calendar: ['createOther'],
    dashboard: ['edit'],
    guest: ['private', 'export', 'statistic'],
    handbook: ['write'],
    handover: ['prepare'],
    housekeeping: ['readOther', 'manage'],
    lostAndFound: ['write'],
    minibar: ['use'],
    news: ['write'],
    repair: ['private'],
    tmTemplate: ['write'],
  },
  rooms: {
    inspection: ['write'],
    lostAndFound: ['write'],
    minibar: ['use'],
    roomLocation: ['configureRooms'],
    walkthrough: ['write'],
  },
  food: { handbook: ['write'], tasks: ['checklistExport'] },
  technics: {
    asset: ['write', 'edit', 'report'],
    handbook: ['write'],
    inspection: ['write'],
    ppm: ['read', 'readOther', 'manage', 'report'],
    repair: ['private', 'editCategoryTree', 'export', 'report', 'statistic'],
    roomLocation: ['administrate'],
    tag: ['edit'],
    tasks: ['checklistExport'],
    tmTemplate: ['write'],
    walkthrough: ['write'],
  },
  /** Staff of other companies, such as external cleaners. */
  outside: {},
  office: { calendar: ['create'], handbook: ['write'], news: ['write'] },
} satisfies Record<string, Grants>

/** Permissions of supervisors in housekeeping, in addition to those of their department. */
export const supervisorRights: Grants = { housekeeping: ['readOther', 'manage', 'report'] }

export type DepartmentKey = keyof typeof departmentRights
