/** Renders stored records beside the page. A message that fails gets no reply, and the next one is handled. */
import { renderTask } from "./render-task.ts";

self.addEventListener("message", (event: MessageEvent<string>) => {
  const reply = renderTask(event.data);
  if (reply) self.postMessage(reply);
});
