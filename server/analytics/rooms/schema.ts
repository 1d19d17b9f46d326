/** Released, and so as fixed as the step below: sums that are added later get a list and a step of their own. */
export const kinds = ['clean', 'inspect'] as const
/** The guest leaves, stays, left on an earlier day, or only arrives. */
export const reasons = ['Checkout', 'Stay', 'Previous', 'Arrival'] as const
/** Rooms that somebody had to do, that were done, and of how many of these one knows how long they took. */
const ofReason = ['Had', 'Done', 'Timed', 'Seconds'] as const
const ofKind = [
  'ToDo',
  'LeftAlone', // since the guest wanted it so until the day was over
  'SentBack',
  'Gaps', // ways from one room to the next
  'GapSeconds',
  'Waits', // for somebody who begins
  'WaitSeconds',
  'Workers',
  'Holders', // who had something to do
] as const
export const accuracies = [0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100] as const

/** What works of a day came to, for a hotel and for each person. */
export const sums = [
  ...kinds.flatMap(kind => ofReason.flatMap(what => reasons.map(reason => `${kind}${what}${reason}` as const))),
  ...kinds.flatMap(kind => ofKind.map(what => `${kind}${what}` as const)),
  ...accuracies.map(step => `accuracy${step}` as const),
  'turns', // cleanings since somebody had them
  'turnSeconds',
  'creditsHad',
  'creditsDone',
  'creditsCheckout',
  'creditsStay',
  'creditsLeftAlone',
] as const
export type WorkSum = (typeof sums)[number]

const columns = sums.map(name => `${name} ${name.startsWith('credits') ? 'REAL' : 'INTEGER'} NOT NULL DEFAULT 0`)

export const sumsOfRooms = `
  -- Counted for the days of quorlDays that are over.
  CREATE TABLE workSums (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    userID INTEGER NOT NULL, -- 0 for all of the hotel
    day INTEGER NOT NULL,
    ${columns.join(',\n    ')},
    PRIMARY KEY (quorlID, userID, day)
  ) STRICT, WITHOUT ROWID;

  -- How much longer a label made the works that somebody had.
  CREATE TABLE labelSums (
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    userID INTEGER NOT NULL, -- 0 for all of the hotel
    day INTEGER NOT NULL,
    labelID INTEGER NOT NULL REFERENCES workLabels ON DELETE CASCADE,
    credits REAL NOT NULL,
    PRIMARY KEY (quorlID, userID, day, labelID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX sumsOfLabel ON labelSums (labelID);

  -- Whatever happens to a work of a past day: what the day came to is counted again.
  CREATE TRIGGER workOfPastChanged AFTER UPDATE ON works WHEN OLD.flavour = 'housekeeping'
  BEGIN
    UPDATE quorlDays SET checkins = NULL
    WHERE quorlID = OLD.quorlID AND day IN (OLD.day, NEW.day) AND checkins IS NOT NULL;
  END;
  -- What is past already is counted once more, with what is new here.
  UPDATE quorlDays SET checkins = NULL;
`

/** A place that was never a room takes its works with it, also those of days that have been counted. */
export const countedWithoutDeleted = `
  CREATE TRIGGER workOfPastDeleted AFTER DELETE ON works WHEN OLD.flavour = 'housekeeping'
  BEGIN
    UPDATE quorlDays SET checkins = NULL WHERE quorlID = OLD.quorlID AND day = OLD.day AND checkins IS NOT NULL;
  END;
`
