/** The container of the data server's attachment storage that the user interface uses. */
export const filesConfig = { container: "testContainer" } as const;
export default filesConfig;
