/** How far each import has come, so that nothing is there twice when its request comes again. */
export const assetImportsTable = `
  CREATE TABLE assetImports (
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    requestKey TEXT NOT NULL,
    rowCount INTEGER NOT NULL, -- those that are saved
    createTime INTEGER NOT NULL,
    PRIMARY KEY (userID, requestKey)
  ) STRICT, WITHOUT ROWID;
`
