/**
 * Forwards every request and WebSocket upgrade from port 8000 to port 3000 of this computer.
 * A tool for development and for firewalls that let only port 8000 through; nothing starts it by itself.
 */
import { connect, createServer } from "node:net";

const [from = 8000, to = 3000] = process.argv.slice(2).map(Number);

createServer((client) => {
  const server = connect(to, "127.0.0.1");
  client.pipe(server).pipe(client);
  client.on("error", () => server.destroy());
  server.on("error", () => client.destroy());
}).listen(from, () => console.log(`port ${from} leads to port ${to}`));
