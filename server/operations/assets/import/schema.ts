/** Progress of each import, so that a retry doesn't create assets twice. */
export const assetImportsTable = `
  CREATE TABLE assetImports (
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    requestKey TEXT NOT NULL,
    rowCount INTEGER NOT NULL, -- number of rows that have been saved
    createTime INTEGER NOT NULL,
    PRIMARY KEY (userID, requestKey)
  ) STRICT, WITHOUT ROWID;
`
