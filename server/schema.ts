import { checklistsSchema, indexChecklistUses } from './checklists/schema.ts'
import { recountDeletedWork, createRoomSums } from './analytics/rooms/schema.ts'
import { analyticsAreasTables, addAnalyticsProducts } from './analytics/schema.ts'
import {
  addHotelsOfReports,
  addMailedTo,
  reportsTables,
  copySettingsToRuns,
  makeRunsUniqueByTime,
} from './analytics/reports/schema.ts'
import {
  accountTables,
  addHomeUntil,
  fixLeftHomeQuorls,
  addAsksForTerms,
  addQuorlKind,
  addBrowserLanguage,
  addListsGiven,
  addLoginWords,
  fixExternalMemberships,
  dropPasswordResets,
  addSentTime,
} from './core/data/accountTables.ts'
import { coreTables } from './core/data/coreTables.ts'
import { knownDevicesTable } from './core/accounts/knownDevices.ts'
import { answeredRequestsTable } from './core/requests/idempotency.ts'
import { indexFeedbackBySource, renameReportsToFeedback, addReportSource } from './core/requests/feedback.ts'
import { addIsReportToMails, mailsTable } from './core/sending/mailLimit.ts'
import {
  indexActivitiesByUser,
  announcementsSchema,
  addIsPushed,
  addWrittenTime,
  entriesSchema,
  entryEditsTable,
  indexBookmarksByEntry,
  separateActionRequests,
  identifyRemovalsByName,
  addAttachmentSize,
  templatesSchema,
  linkActivitiesToComments,
} from './entries/schema.ts'
import { addDashboardProducts, boardsTables, fixComparedDays } from './dashboard/schema.ts'
import { assetImportsTable } from './operations/assets/import/schema.ts'
import { addFillTime, minibarSchema } from './operations/minibar/schema.ts'
import {
  addAssetHeirs,
  fillAnalyticsHistory,
  addForgottenTimes,
  indexGuestEvents,
  addAnalyticsHistory,
  dropLabelVersion,
  addPlannedDay,
  addBeforeNight,
  addDirtyAgain,
  endMaintenanceOfDisposed,
  addRoutineGroups,
  stayListsTable,
  notifiedWorksTable,
  unassignWorksOfFormerStaff,
  worksSchema,
} from './operations/schema.ts'
import {
  sortArticlesNaturally,
  articlesInSearch,
  indexPendingArticles,
  handbookSchema,
  renameArticleLanguages,
  indexArticlesToDelete,
  setPublishingTimes,
} from './posts/handbook/schema.ts'
import { wikiSchema } from './posts/handbook/import/schema.ts'
import { partnersSchema } from './posts/handover/schema.ts'
import {
  addNotifiedAction,
  ideaStepsSchema,
  momentsSchema,
  newsSchema,
  pollsSchema,
  indexPostsForLists,
  postsSchema,
  queuePostNotifications,
} from './posts/schema.ts'
import {
  beginningsInSearch,
  compoundsInNames,
  compoundsInSearch,
  fieldsInSearch,
  nodesInSearch,
  postsInSearch,
  searchSchema,
  termsInSearch,
} from './search/schema.ts'
import { calendarSchema, addIsKept, indexStartReminders } from './tasks/calendar/schema.ts'
import {
  addAlarmSentTime,
  addLeavers,
  indexTaskMetrics,
  customFieldsSchema,
  addDatesOfEdits,
  limitTasksOfReturningUsers,
  addDayInMonth,
  repairTaskData,
  deleteOldDeadlineNotifications,
  resumeCompletedRepairs,
  deleteRemovedRecipients,
  addPlannedDates,
  addFormerRules,
  recalculateRecipients,
  indexTags,
  addRecipientSteps,
  addRegroupedDays,
  tasksSchema,
  indexTemplates,
  addFoldedFieldValues,
} from './tasks/schema.ts'
import { formerEmailsTable } from './account/previousEmail.ts'
import { noticeMailsTables } from './account/mails/schema.ts'
import { queuePushesInBatches, pushSchema } from './account/push/schema.ts'

/** Drops the idempotency keys of single tables: `answeredRequests` replaces them. */
const dropSingleRequestKeys = `
  DROP INDEX chargesByRequest;
  ALTER TABLE minibarCharges DROP COLUMN requestKey;
  DROP INDEX momentsOfTicket;
  ALTER TABLE moments DROP COLUMN ticket;
`

/** Drops the table that detected repeated imports: their requests have idempotency keys now. */
const dropAssetImports = 'DROP TABLE assetImports'

/**
 * Database migrations, in order. Never change a released one: add a new one.
 * Times are Unix seconds. Columns are named like the fields of requests and responses.
 */
export const migrations = [
  coreTables,
  accountTables,
  entriesSchema + newsSchema,
  checklistsSchema + tasksSchema + customFieldsSchema,
  searchSchema,
  linkActivitiesToComments,
  postsSchema + postsInSearch,
  knownDevicesTable + addReportSource,
  repairTaskData,
  addDayInMonth,
  templatesSchema,
  indexTemplates,
  pollsSchema,
  announcementsSchema,
  momentsSchema,
  calendarSchema,
  ideaStepsSchema,
  partnersSchema,
  handbookSchema + articlesInSearch,
  pushSchema,
  wikiSchema,
  worksSchema + minibarSchema,
  queuePushesInBatches,
  assetImportsTable,
  queuePostNotifications,
  renameReportsToFeedback,
  addAnalyticsHistory,
  addPlannedDates,
  answeredRequestsTable + dropSingleRequestKeys,
  addRoutineGroups,
  deleteRemovedRecipients,
  beginningsInSearch,
  formerEmailsTable,
  mailsTable,
  analyticsAreasTables,
  indexTaskMetrics,
  createRoomSums,
  addAnalyticsProducts,
  reportsTables,
  makeRunsUniqueByTime,
  boardsTables,
  fillAnalyticsHistory,
  recountDeletedWork,
  renameArticleLanguages,
  addHotelsOfReports,
  addDashboardProducts,
  copySettingsToRuns,
  addIsReportToMails,
  entryEditsTable,
  dropAssetImports,
  addAsksForTerms,
  unassignWorksOfFormerStaff,
  addRegroupedDays,
  addForgottenTimes,
  deleteOldDeadlineNotifications,
  addAttachmentSize,
  addAssetHeirs,
  dropLabelVersion,
  addBrowserLanguage,
  resumeCompletedRepairs,
  addAlarmSentTime,
  addMailedTo,
  indexStartReminders,
  dropPasswordResets,
  recalculateRecipients,
  // This migration runs again, since completed tasks could still be parked.
  resumeCompletedRepairs,
  separateActionRequests,
  addPlannedDay,
  noticeMailsTables,
  indexGuestEvents,
  indexActivitiesByUser,
  addNotifiedAction,
  indexChecklistUses,
  endMaintenanceOfDisposed,
  indexTags,
  indexPendingArticles,
  sortArticlesNaturally,
  addQuorlKind,
  addLoginWords,
  stayListsTable,
  addListsGiven,
  indexArticlesToDelete,
  addBeforeNight,
  indexFeedbackBySource,
  addWrittenTime,
  indexBookmarksByEntry,
  fixExternalMemberships,
  addFormerRules,
  fixComparedDays,
  addDirtyAgain,
  addIsKept,
  indexPostsForLists,
  addLeavers,
  addRecipientSteps,
  nodesInSearch,
  fixLeftHomeQuorls,
  limitTasksOfReturningUsers,
  compoundsInSearch,
  addFoldedFieldValues,
  // This migration runs again, since Chinese and Japanese words are now indexed one by one, and French ones also
  // without their article.
  compoundsInSearch,
  termsInSearch,
  identifyRemovalsByName,
  compoundsInNames,
  fieldsInSearch,
  addHomeUntil,
  setPublishingTimes,
  addFillTime,
  addDatesOfEdits,
  addIsPushed,
  notifiedWorksTable,
  addSentTime,
]
