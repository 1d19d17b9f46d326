/**
 * These lists name columns of a released migration, so they can't change. New sums need their own list and migration.
 */
export const kinds = ['clean', 'inspect'] as const
/** Why a room is cleaned: its guest leaves on this day, stays, left on an earlier day, or only arrives. */
export const reasons = ['Checkout', 'Stay', 'Previous', 'Arrival'] as const
/**
 * Number of rooms that were assigned, number of rooms that were done, how many of these have a known duration, and the
 * sum of these durations in seconds.
 */
const countsByReason = ['Had', 'Done', 'Timed', 'Seconds'] as const
const countsByKind = [
  'ToDo',
  'LeftAlone', // not done: at the end of the day, the guest still didn't want to be disturbed
  'SentBack',
  'Gaps', // gaps between one room and the next
  'GapSeconds',
  'Waits', // from when a room was ready until somebody started
  'WaitSeconds',
  'Workers',
  'Holders', // users with assigned work
] as const
export const accuracies = [0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100] as const

/** Columns with the totals of a day's work, for the hotel and for each user. */
export const sums = [
  ...kinds.flatMap(kind => countsByReason.flatMap(what => reasons.map(reason => `${kind}${what}${reason}` as const))),
  ...kinds.flatMap(kind => countsByKind.map(what => `${kind}${what}` as const)),
  ...accuracies.map(step => `accuracy${step}` as const),
  'turns', // cleanings, timed from their assignment
  'turnSeconds',
  'creditsHad',
  'creditsDone',
  'creditsCheckout',
  'creditsStay',
  'creditsLeftAlone',
] as const
export type WorkSum = (typeof sums)[number]

const columns = sums.map(name => `${name} ${name.startsWith('credits') ? 'REAL' : 'INTEGER'} NOT NULL DEFAULT 0`)

export const createRoomSums = `
  -- Totals of the past days in quorlDays.
  CREATE TABLE workSums (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    userID INTEGER NOT NULL, -- 0: the whole hotel
    day INTEGER NOT NULL,
    ${columns.join(',\n    ')},
    PRIMARY KEY (quorlID, userID, day)
  ) STRICT, WITHOUT ROWID;

  -- Credits that each label added to the works of a user.
  CREATE TABLE labelSums (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    userID INTEGER NOT NULL, -- 0: the whole hotel
    day INTEGER NOT NULL,
    labelID INTEGER NOT NULL REFERENCES workLabels ON DELETE CASCADE,
    credits REAL NOT NULL,
    PRIMARY KEY (quorlID, userID, day, labelID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX sumsOfLabel ON labelSums (labelID);

  -- If a work of a past day changes, the day is counted again.
  CREATE TRIGGER workOfPastChanged AFTER UPDATE ON works WHEN OLD.flavour = 'housekeeping'
  BEGIN
    UPDATE quorlDays SET checkins = NULL
    WHERE quorlID = OLD.quorlID AND day IN (OLD.day, NEW.day) AND checkins IS NOT NULL;
  END;
  -- Count all past days again, to fill the new tables.
  UPDATE quorlDays SET checkins = NULL;
`

/**
 * Migration: sums up a past day again when works of that day are deleted. That happens if a place is deleted that was
 * never a room.
 */
export const recountDeletedWork = `
  CREATE TRIGGER workOfPastDeleted AFTER DELETE ON works WHEN OLD.flavour = 'housekeeping'
  BEGIN
    UPDATE quorlDays SET checkins = NULL WHERE quorlID = OLD.quorlID AND day = OLD.day AND checkins IS NOT NULL;
  END;
`
