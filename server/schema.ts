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

/** What told repeated requests from new ones by the thing that they made. */
const keysOfRequestsInstead = `
  DROP INDEX chargesByRequest;
  ALTER TABLE minibarCharges DROP COLUMN requestKey;
  DROP INDEX momentsOfTicket;
  ALTER TABLE moments DROP COLUMN ticket;
`

/** What kept imports from coming twice; their requests carry keys now. */
const withoutImports = 'DROP TABLE assetImports'

/**
 * The steps from an empty file to the newest form. A step that has been released stays as it is: add a new one.
 * Times are unix seconds. Columns are named as the fields that travel.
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
  answeredRequestsTable + keysOfRequestsInstead,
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
  withoutImports,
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
  // It could be put on hold again.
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
  // Words of Chinese and Japanese are found one by one, and French ones behind an article.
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
