import { createApp } from "vue";
import App from "./app.vue";
import "../../shared/values.css";
import "./dashboard.css";

createApp(App).mount("#app");
