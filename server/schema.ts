import { checklistsSchema, usesOfChecklists } from './checklists/schema.ts'
import { countedWithoutDeleted, sumsOfRooms } from './analytics/rooms/schema.ts'
import { analyticsAreasTables, figuresForAll } from './analytics/schema.ts'
import { hotelsLeftOut, mailsOfRuns, reportsTables, runsAsOrdered, runsByTime } from './analytics/reports/schema.ts'
import {
  accountTables,
  formerHomes,
  homesThatWereLeft,
  hotelsWithoutTerms,
  kindsOfQuorls,
  languagesOfBrowsers,
  listsGiven,
  loginsWithoutAccents,
  outsideEverywhere,
  resetsInLog,
} from './core/data/accountTables.ts'
import { coreTables } from './core/data/coreTables.ts'
import { knownDevicesTable } from './core/accounts/knownDevices.ts'
import { answeredRequestsTable } from './core/requests/answerOnce.ts'
import { feedbackBySource, feedbackTable, reportSources } from './core/requests/feedback.ts'
import { mailsOfReports, mailsTable } from './core/sending/allowance.ts'
import {
  activitiesByPerson,
  announcementsSchema,
  commentsThatWaited,
  entriesSchema,
  entryEditsTable,
  memorizedByEntry,
  noticesOfTwoSorts,
  removalsByName,
  sizesOfFiles,
  templatesSchema,
  tracesSchema,
} from './entries/schema.ts'
import { boardsForAll, boardsTables, daysComparedOnce } from './dashboard/schema.ts'
import { assetImportsTable } from './operations/assets/import/schema.ts'
import { filledMinibars, minibarSchema } from './operations/minibar/schema.ts'
import {
  assetHeirsTable,
  daysUnderWay,
  forgottenTimes,
  guestsInRoom,
  keptForFigures,
  labelsWithoutVersion,
  plannedRounds,
  roomsBeforeNights,
  roomsDirtyAgain,
  roundsOfDisposed,
  staffByGroup,
  stayListsTable,
  worksOfThoseWhoLeft,
  worksSchema,
} from './operations/schema.ts'
import {
  articlesInOrder,
  articlesInSearch,
  articlesThatWait,
  handbookSchema,
  languagesOfCatalogs,
  unwantedArticles,
  versionsInForce,
} from './posts/handbook/schema.ts'
import { wikiSchema } from './posts/handbook/import/schema.ts'
import { outsideSchema } from './posts/handover/schema.ts'
import {
  changesBeingTold,
  ideaStepsSchema,
  momentsSchema,
  newsSchema,
  pollsSchema,
  postsPassedOver,
  postsSchema,
  postsToldInPieces,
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
import { calendarSchema, guestsOfThePast, reminderOfStart } from './tasks/calendar/schema.ts'
import {
  alarmsThatRang,
  colleaguesWhoLeft,
  countedDays,
  customFieldsSchema,
  daysOfEdits,
  daysOfThePast,
  meantDays,
  mendedTasks,
  noticesOfDeadlines,
  parkedAndDone,
  peopleTakenOff,
  plannedDays,
  rulesOfSeries,
  takenByWriting,
  taggedVersions,
  stepsOfRecipients,
  tasksOfGroups,
  tasksSchema,
  versionsOfTemplate,
  wordsOfFields,
} from './tasks/schema.ts'
import { formerEmailsTable } from './user/formerEmail.ts'
import { noticeMailsTables } from './user/mails/schema.ts'
import { pushesInTurn, pushSchema } from './user/push/schema.ts'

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
export const steps = [
  coreTables,
  accountTables,
  entriesSchema + newsSchema,
  checklistsSchema + tasksSchema + customFieldsSchema,
  searchSchema,
  tracesSchema,
  postsSchema + postsInSearch,
  knownDevicesTable + reportSources,
  mendedTasks,
  meantDays,
  templatesSchema,
  versionsOfTemplate,
  pollsSchema,
  announcementsSchema,
  momentsSchema,
  calendarSchema,
  ideaStepsSchema,
  outsideSchema,
  handbookSchema + articlesInSearch,
  pushSchema,
  wikiSchema,
  worksSchema + minibarSchema,
  pushesInTurn,
  assetImportsTable,
  postsToldInPieces,
  feedbackTable,
  keptForFigures,
  plannedDays,
  answeredRequestsTable + dropSingleRequestKeys,
  staffByGroup,
  peopleTakenOff,
  beginningsInSearch,
  formerEmailsTable,
  mailsTable,
  analyticsAreasTables,
  countedDays,
  sumsOfRooms,
  figuresForAll,
  reportsTables,
  runsByTime,
  boardsTables,
  daysUnderWay,
  countedWithoutDeleted,
  languagesOfCatalogs,
  hotelsLeftOut,
  boardsForAll,
  runsAsOrdered,
  mailsOfReports,
  entryEditsTable,
  dropAssetImports,
  hotelsWithoutTerms,
  worksOfThoseWhoLeft,
  tasksOfGroups,
  forgottenTimes,
  noticesOfDeadlines,
  sizesOfFiles,
  assetHeirsTable,
  labelsWithoutVersion,
  languagesOfBrowsers,
  parkedAndDone,
  alarmsThatRang,
  mailsOfRuns,
  reminderOfStart,
  resetsInLog,
  takenByWriting,
  // Runs again, since completed tasks could still be parked.
  parkedAndDone,
  noticesOfTwoSorts,
  plannedRounds,
  noticeMailsTables,
  guestsInRoom,
  activitiesByPerson,
  changesBeingTold,
  usesOfChecklists,
  roundsOfDisposed,
  taggedVersions,
  articlesThatWait,
  articlesInOrder,
  kindsOfQuorls,
  loginsWithoutAccents,
  stayListsTable,
  listsGiven,
  unwantedArticles,
  roomsBeforeNights,
  feedbackBySource,
  commentsThatWaited,
  memorizedByEntry,
  outsideEverywhere,
  rulesOfSeries,
  daysComparedOnce,
  roomsDirtyAgain,
  guestsOfThePast,
  postsPassedOver,
  colleaguesWhoLeft,
  stepsOfRecipients,
  nodesInSearch,
  homesThatWereLeft,
  daysOfThePast,
  compoundsInSearch,
  wordsOfFields,
  // Runs again: Chinese and Japanese words are now indexed one by one, and French ones also without their article.
  compoundsInSearch,
  termsInSearch,
  removalsByName,
  compoundsInNames,
  fieldsInSearch,
  formerHomes,
  versionsInForce,
  filledMinibars,
  daysOfEdits,
]
