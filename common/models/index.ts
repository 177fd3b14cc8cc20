// Every model of the data server, one line each.
export {};
