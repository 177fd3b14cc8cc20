// Before all that listens to the window.
import "../double-click.ts";
import { createApp } from "vue";
import App from "./app.vue";
import "./styles/theme.css";

createApp(App).mount("#app");
