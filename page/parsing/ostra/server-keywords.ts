export default [] as Record<"Name" | "8.0" | "8.4" | "9.3" | "9.4" | "9.5", string>[];
