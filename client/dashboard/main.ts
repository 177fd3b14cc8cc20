/*
 * Mounts the root component on #app, with the page's own styles after the shared ones, so that
 * they win at equal specificity.
 */
import { createApp } from "vue";
import App from "./app.vue";
import "../../shared/values.css";
import "../../shared/controls.css";
import "./dashboard.css";

createApp(App).mount("#app");
